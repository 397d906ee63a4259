// Another program that runs beside a test. It is killed when the test ends, even if the test crashes.
#pragma once

#include <fcntl.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <string>
#include <vector>

class StartedProgram {
public:
    // Starts a program. Its output goes to the file descriptor `output`, or is discarded. The program must not inherit
    // our output, because readers of our output would then also wait for its end.
    explicit StartedProgram(const std::vector<std::string>& words, int output = -1) {
        process_ = fork();
        if (process_ != 0) return;
        prctl(PR_SET_PDEATHSIG, SIGKILL);
        const int nowhere = open("/dev/null", O_WRONLY);
        dup2(output < 0 ? nowhere : output, STDOUT_FILENO);
        dup2(nowhere, STDERR_FILENO);
        std::vector<char*> arguments;
        for (const std::string& word : words) arguments.push_back(const_cast<char*>(word.c_str()));
        arguments.push_back(nullptr);
        execvp(arguments[0], arguments.data());
        _exit(1);
    }
    ~StartedProgram() {
        if (process_ <= 0) return;
        kill(process_, SIGKILL);
        waitpid(process_, nullptr, 0);
    }
    StartedProgram(const StartedProgram&) = delete;
    StartedProgram& operator=(const StartedProgram&) = delete;

private:
    pid_t process_ = -1;
};
