-- The sample database: a small trading company. It contains no random data, so everybody gets the same rows.
begin;

create table customers (
    id integer primary key, name varchar(40), contact varchar(40), street varchar(40), zip varchar(10), city varchar(30),
    country varchar(2), since date, credit decimal(10, 2), active varchar(1), kind integer, note varchar(200));
create table employees (id integer primary key, name varchar(40), title varchar(40), hired date, salary decimal(10, 2));
create table products (
    id integer primary key, name varchar(40), category varchar(20), unit varchar(20), price decimal(10, 2), stock integer,
    discontinued varchar(1));
create table orders (
    id integer primary key, customer_id integer references customers on update cascade,
    employee_id integer references employees on update cascade,
    ordered date, shipped date, express varchar(1), status varchar(1), note varchar(200));
create table order_lines (
    order_id integer references orders on update cascade, line integer,
    product_id integer references products on update cascade, quantity integer,
    price decimal(10, 2), discount decimal(4, 2),
    -- Rounded to whole cents, so that the lines add up to their total. Half a cent can be stored as slightly less than
    -- that, and the small addend makes sure that it is still rounded up.
    amount decimal(10, 2) generated always as (round(quantity * price * (1 - discount) + 0.000001, 2)),
    primary key (order_id, line));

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

-- The orders and their lines look random, but are computed from their numbers.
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

-- Each product has a drawing, whose shape depends on the category. Orders have the signature of the person who receives
-- the goods.
alter table products add column picture blob;
alter table orders add column signature blob;
alter table customers add column notes blob;

with
shapes(category, drawing) as (values
    ('Pantry', '<rect x="40" y="14" width="40" height="12" rx="3" fill="#6b5b4b"/><rect x="34" y="26" width="52" height="54" rx="9" fill="TINT"/><rect x="34" y="42" width="52" height="22" fill="#fffdf7"/><path d="M44 50h32M48 57h24" stroke="#6b5b4b" stroke-width="3" stroke-linecap="round"/>'),
    ('Drinks', '<path d="M52 8h16v20q12 8 12 20v28q0 6-6 6H46q-6 0-6-6V48q0-12 12-20z" fill="TINT"/><rect x="51" y="5" width="18" height="8" rx="2" fill="#6b5b4b"/><rect x="40" y="48" width="40" height="20" fill="#fffdf7"/><circle cx="60" cy="58" r="6" fill="TINT"/>'),
    ('Bakery', '<path d="M18 62q-4-30 42-32 46 2 42 32 0 10-10 10H28q-10 0-10-10z" fill="TINT"/><path d="M38 40l8 14M56 36l8 16M75 38l7 14" stroke="#fffdf7" stroke-width="5" stroke-linecap="round"/>'),
    ('Fish', '<path d="M14 46q30-30 66-4l22-16q-6 20 0 40L80 50q-36 26-66-4z" fill="TINT"/><circle cx="32" cy="42" r="4" fill="#fffdf7"/><path d="M46 34q8 12 0 24" stroke="#fffdf7" stroke-width="3" fill="none"/>'),
    ('Dairy', '<path d="M16 52L78 20q22 8 26 32z" fill="#fffdf7" stroke="TINT" stroke-width="3"/><path d="M16 52h88v24H16z" fill="TINT"/><circle cx="40" cy="64" r="5" fill="#fffdf7"/><circle cx="68" cy="60" r="4" fill="#fffdf7"/><circle cx="86" cy="67" r="5" fill="#fffdf7"/>')),
tints(number, tint) as (values (0, '#c8643c'), (1, '#7a9a5a'), (2, '#3f7f8c'), (3, '#d9a441'), (4, '#8c5a7a'))
update products set picture = (
    select cast('<svg xmlns="http://www.w3.org/2000/svg" width="480" height="360" viewBox="0 0 120 90"><rect width="120" height="90" fill="#f6f1e6"/>'
        || replace(drawing, 'TINT', tint) || '</svg>' as blob)
    from shapes join tints on number = products.id % 5 where shapes.category = products.category);

update customers set notes = cast(
    '{\rtf1\ansi{\fonttbl{\f0\fswiss Arial;}}\f0\fs20 Tastes every delivery. {\b No anchovies.}\par Pays within ten days.}' as blob)
where id = 6;

create view monthly_sales as
select date(o.ordered, 'start of month') as month,
    'Q' || ((strftime('%m', o.ordered) + 2) / 3) || ' ' || strftime('%Y', o.ordered) as quarter, p.category,
    p.name as product, sum(l.quantity) as quantity, sum(l.amount) as amount
from orders o join order_lines l on l.order_id = o.id join products p on p.id = l.product_id
group by 1, 2, 3, 4;

commit;
