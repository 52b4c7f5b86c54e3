/**
 * Supplies the English wording for a tool that runs shell commands and manages the background jobs
 * that commands can become. The description and parameter notes explain the life of a command: it
 * runs in a fresh shell, becomes a job when its timeout passes, and can then be followed, awaited
 * or killed by its id. The remaining texts report output, exit codes, job states and refusals by a
 * sandbox. They are written for the model, so many of them also say what to do next.
 */
export default {
  'builtin.execDescription': `Run a shell command, or manage the background jobs that commands became. Use it for builds, tests, git, scripts and other programs; to read, search, write and edit files, use the file tools.
- Each run is a fresh shell (sh; cmd on Windows) in the workspace, without terminal or input: cd and variables do not carry over, so pass non-interactive flags.
- Answers with all output and the exit code; of long output, with its first and last 50,000 characters.
- A command still running after timeout becomes a job. Start servers and long work with background, not with & or nohup; follow them with wait or status rather than sleep, and kill them once they are no longer needed. Jobs end with this program.
- A sandbox may allow writes only in the workspace. When a command is blocked or refused, do not try to get around it: tell the user what you need.`,
  'builtin.execActionDescription':
    "run (default); status: a job's state and new output; wait: the same, once it ends or timeout passes; kill; list.",
  'builtin.commandDescription': '',
  'builtin.cwdDescription': '',
  'builtin.timeoutDescription': 'Milliseconds, default 60000: until a run becomes a job, or how long to wait.',
  'builtin.envDescription': '',
  'builtin.backgroundDescription': '',
  'builtin.execNotifyDescription':
    'Wake this conversation when the job ends, so that you can end your turn. Only under the web server.',
  'builtin.execWatchdogDescription':
    'Wake this conversation with the new output after this many seconds without a look. It costs a turn: think in minutes.',
  'builtin.jobIdDescription': '',

  'builtin.execNeedCommand': 'command is missing. To act on a job, give action and job_id.',
  'builtin.commandAborted':
    'Stopped before it finished. What it had done by then remains, and a background job that it waited for goes on.',
  'builtin.spawnFailed': 'The command could not be started: {message}',
  'builtin.execFailed': 'The command failed to run: {message}',
  'builtin.noOutput': '(no output)',
  'builtin.outputOmitted': '[… {count} characters omitted …]',
  'builtin.exitCode': '[Exit code: {code}]',
  'builtin.execMovedBackground':
    '[Still running after {timeout} ms, now as background job {jobId}. Do not start it again: use action "wait" or "status" for more output, or "kill" to stop it.]',
  'builtin.execTimeout':
    '[Killed after {timeout} ms, because no more background jobs can run. Kill a job you no longer need, or raise timeout.]',

  'builtin.jobStarted':
    'Started background job {jobId} (pid {pid}). Follow it with action "wait" or "status"; stop it with "kill".',
  'builtin.jobLimit':
    '{max} background jobs are already running, so this command was stopped. Wait for one of them or kill one first.',
  'builtin.jobNeedId': 'This action needs job_id. Action "list" shows the jobs.',
  'builtin.jobNotFound': 'There is no job {jobId}. Action "list" shows the running and the recently finished ones.',
  'builtin.jobStatusLine': 'Job {jobId} ({command}): {state}',
  'builtin.jobStateRunning': 'running for {elapsed} s',
  'builtin.jobStateKilled': 'killed after {elapsed} s',
  'builtin.jobStateExited': 'exited with code {code} after {elapsed} s',
  'builtin.jobNewOutput': 'New output:',
  'builtin.jobNoNewOutput': '(no new output)',
  'builtin.jobListEmpty': 'There are no background jobs.',
  'builtin.jobListHeader': 'Background jobs ({count}):',
  'builtin.jobStateShortRunning': 'running {elapsed} s',
  'builtin.jobStateShortKilled': 'killed',
  'builtin.jobStateShortExited': 'exited {code}',

  'builtin.sandboxBlocked':
    '[The sandbox seems to have blocked part of this command. Variations of it will be blocked too: keep writes inside the workspace, or tell the user what access you need.]',
  'builtin.sandboxExposed':
    '[The command was ended: a protected file was changed or created while it ran, and could not be hidden from it again. You can start it anew.]',
  'builtin.sandboxTripped':
    'Not run: the sandbox blocked {count} commands in a row, so commands are paused for up to a minute. Tell the user what you are trying to do and what access it needs.',
  'builtin.sandboxUnavailable':
    'Not run: commands must run in a sandbox here, and none could be set up. Ask the user to check the sandbox (bubblewrap on Linux, sandbox-exec on macOS) or to give this conversation full access.',
  'builtin.windowsMxcUnavailable':
    'Not run: the Windows sandbox is unavailable, because {reason}. Ask the user to resolve this or to give this conversation full access.',
  'builtin.windowsMxcReasons.mxcArchitecture': 'it does not support this processor architecture',
  'builtin.windowsMxcReasons.mxcMissing': 'its helper program is missing from the installation',
  'builtin.windowsMxcReasons.mxcIntegrity': 'its helper program failed the integrity check',
  'builtin.windowsMxcReasons.mxcEnvironment': 'the SystemRoot variable is missing or invalid',
  'builtin.windowsMxcReasons.mxcProbe': 'its self-check failed',
  'builtin.windowsMxcReasons.mxcUnsupported': 'this version of Windows lacks the isolation it needs',
  'builtin.windowsMxcReasons.mxcCommand': 'this command line cannot be passed to it',
  'builtin.windowsMxcReasons.mxcPath': 'one of the allowed or denied paths cannot be used',
  'builtin.windowsMxcReasons.mxcGlob': 'it cannot enforce path rules with wildcards',
  'builtin.windowsMxcReasons.mxcNetwork': 'it cannot give commands network access',
  'builtin.windowsMxcReasons.mxcDesktop':
    'this Windows session (a remote shell or a service, perhaps) cannot start sandboxed programs',
} as const;
