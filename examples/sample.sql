-- The sample database: a small trading company. Everything is made by rule, so it is the same everywhere.
begin;

create table customers (
    id integer primary key, name varchar(40), contact varchar(40), street varchar(40), zip varchar(10), city varchar(30),
    country varchar(2), since date, credit decimal(10, 2), active varchar(1), kind integer, note varchar(200));
create table employees (id integer primary key, name varchar(40), title varchar(40), hired date, salary decimal(10, 2));
create table products (
    id integer primary key, name varchar(40), category varchar(20), unit varchar(20), price decimal(10, 2), stock integer,
    discontinued varchar(1));
create table orders (
    id integer primary key, customer_id integer references customers, employee_id integer references employees,
    ordered date, shipped date, express varchar(1), status varchar(1), note varchar(200));
create table order_lines (
    order_id integer references orders, line integer, product_id integer references products, quantity integer,
    price decimal(10, 2), discount decimal(4, 2), primary key (order_id, line));

insert into customers values
    (1, 'Ahlgren & Sons', 'Maja Ahlgren', 'Hamngatan 12', '411 14', 'Gothenburg', 'SE', '2015-03-02', 20000, 'Y', 1, 'Delivers from the yard behind the shop.'),
    (2, 'Bakkerij De Molen', 'Joost van Dijk', 'Oude Gracht 201', '3511 NR', 'Utrecht', 'NL', '2016-07-18', 5000, 'Y', 2, null),
    (3, 'Café Lumière', 'Chloé Marchand', 'Rue des Lices 8', '35000', 'Rennes', 'FR', '2018-01-09', 3500, 'Y', 2, 'Closed on Mondays.'),
    (4, 'Dornier Feinkost', 'Klaus Dornier', 'Marktplatz 3', '88045', 'Friedrichshafen', 'DE', '2014-11-27', 15000, 'Y', 1, null),
    (5, 'Eastgate Deli', 'Priya Nair', '44 Eastgate Street', 'GL1 1PN', 'Gloucester', 'GB', '2019-05-14', 4000, 'Y', 2, null),
    (6, 'Ferrari Alimentari', 'Giulia Ferrari', 'Via Garibaldi 77', '43121', 'Parma', 'IT', '2013-02-20', 25000, 'Y', 1, 'Pays within ten days.'),
    (7, 'Gasthof Adler', 'Johanna Berger', 'Kirchgasse 1', '6900', 'Bregenz', 'AT', '2020-09-01', 3000, 'N', 2, 'Closed for the season.'),
    (8, 'Harbour Stores', 'Tom Wheeler', 'Quay Road 5', 'PL28 8AF', 'Padstow', 'GB', '2012-06-06', 12000, 'Y', 1, null),
    (9, 'Isla Verde', 'Carmen Ruiz', 'Calle del Mar 19', '11380', 'Tarifa', 'ES', '2021-04-22', 2500, 'Y', 3, null),
    (10, 'Juhl & Co', 'Sofie Juhl', 'Torvet 2', '8000', 'Aarhus', 'DK', '2017-10-30', 8000, 'Y', 1, null),
    (11, 'Kruidenhuis', 'Lotte Maes', 'Korenmarkt 14', '9000', 'Ghent', 'BE', '2018-08-08', 3500, 'Y', 3, null),
    (12, 'La Bodega', 'Miguel Torres', 'Plaza Mayor 6', '37002', 'Salamanca', 'ES', '2016-12-12', 6000, 'N', 2, 'Moved; new address to come.');

insert into employees values
    (1, 'Nora Lindqvist', 'Head of sales', '2012-01-02', 5200), (2, 'Emil Sand', 'Sales', '2015-08-17', 3900),
    (3, 'Ines Moreau', 'Sales', '2018-03-01', 3750), (4, 'Victor Hahn', 'Sales, export', '2020-06-15', 4100);

insert into products values
    (1, 'Sea salt flakes', 'Pantry', '250 g', 4.2, 340, 'N'), (2, 'Olive oil, first press', 'Pantry', '500 ml', 11.9, 120, 'N'),
    (3, 'Black tea, leaf', 'Drinks', '100 g', 6.5, 210, 'N'), (4, 'Espresso beans', 'Drinks', '1 kg', 18.75, 95, 'N'),
    (5, 'Elderflower cordial', 'Drinks', '750 ml', 7.4, 64, 'N'), (6, 'Rye crackers', 'Bakery', '200 g', 3.1, 480, 'N'),
    (7, 'Almond biscotti', 'Bakery', '180 g', 4.95, 150, 'N'), (8, 'Spelt flour', 'Bakery', '1 kg', 2.85, 260, 'N'),
    (9, 'Smoked trout', 'Fish', '125 g', 8.9, 42, 'N'), (10, 'Pickled herring', 'Fish', '400 g', 6.2, 88, 'N'),
    (11, 'Anchovies in oil', 'Fish', '80 g', 5.6, 0, 'Y'), (12, 'Mountain cheese', 'Dairy', '300 g', 9.8, 57, 'N'),
    (13, 'Salted butter', 'Dairy', '250 g', 3.95, 130, 'N'), (14, 'Goat cheese', 'Dairy', '150 g', 6.75, 36, 'N'),
    (15, 'Wildflower honey', 'Pantry', '350 g', 8.25, 74, 'N'), (16, 'Raspberry jam', 'Pantry', '220 g', 4.6, 0, 'N');

-- Numbers that look like chance: each order and line takes its own from them.
insert into orders
with recursive n(i) as (select 1 union all select i + 1 from n where i < 240)
select i, 1 + (i * 7 + i / 12) % 12, 1 + (i * 5 + i / 7) % 4, date('2025-01-06', '+' || (i * 3 / 2) || ' days'),
    case when i <= 228 then date('2025-01-06', '+' || (i * 3 / 2 + 1 + i % 5) || ' days') end,
    case when i % 6 = 0 then 'Y' else 'N' end, case when i <= 228 then 'S' when i <= 236 then 'P' else 'N' end, null
from n;

insert into order_lines
with recursive n(i) as (select 0 union all select i + 1 from n where i < 4)
select o.id, i + 1, p.id, 1 + (o.id * 3 + i * 5) % 12, p.price, case when (o.id + i) % 9 = 0 then 0.1 else 0 end
from orders o join n join products p on p.id = 1 + (o.id * 5 + i * 3) % 16
where i < 1 + (o.id * 7) % 5;

create view monthly_sales as
select date(o.ordered, 'start of month') as month,
    'Q' || ((strftime('%m', o.ordered) + 2) / 3) || ' ' || strftime('%Y', o.ordered) as quarter, p.category,
    p.name as product, sum(l.quantity) as quantity, sum(l.quantity * l.price * (1 - l.discount)) as amount
from orders o join order_lines l on l.order_id = o.id join products p on p.id = l.product_id
group by 1, 2, 3, 4;

commit;
