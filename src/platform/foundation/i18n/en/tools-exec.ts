export default {
  'builtin.execDescription': `Run a shell command, or manage the background jobs that commands became. Use it for builds, tests, git, scripts and other programs; to read, search, write and edit files, use the file tools.
- Each run is a fresh shell (sh; cmd on Windows) in the workspace, with no terminal and no input: cd and variables do not carry over, and prompts cannot be answered, so pass non-interactive flags.
- Answers with standard output and error together, then the exit code. Of long output you get the first and last 50,000 characters; redirect to a file if you need it all.
- A command still running after timeout is not killed: it becomes a job and you get its id. Start servers, watchers and long work with background, not with "&" or nohup. Follow a job with wait or status rather than sleep, and kill it once it is no longer needed. Up to 8 jobs run at once, and all end when this program exits.
- Commands may run in a sandbox that allows writes only in the workspace and a few other places, or may need the user's approval. When one is blocked or refused, do not try to get around it: tell the user what you need.`,
  'builtin.execActionDescription':
    "run (default): start command. status: a job's state and its output since you last looked. wait: the same, once the job ends or timeout passes. kill: stop a job and its child processes. list: all jobs.",
  'builtin.commandDescription': 'The command line. Required for run.',
  'builtin.cwdDescription':
    'The directory to start in. Default: the workspace. It does not widen where the command may write.',
  'builtin.timeoutDescription':
    'Milliseconds; default 60000. For run, how long until the command moves to the background; for wait, how long to wait.',
  'builtin.envDescription': 'Extra environment variables for this run, as names and string values.',
  'builtin.backgroundDescription': 'Return a job id at once instead of waiting for the command.',
  'builtin.execNotifyDescription':
    'Wake this conversation when the job ends by itself, so that you can end your turn instead of waiting. Works in conversations held by the web server; elsewhere use wait.',
  'builtin.execWatchdogDescription':
    'Wake this conversation with the new output whenever the job has run this many seconds without you looking. Each wake-up costs a turn, so think in minutes. Default: never.',
  'builtin.jobIdDescription': 'The job, for status, wait and kill.',

  'builtin.execNeedCommand': 'command is missing. To act on a job, give action and job_id.',
  'builtin.commandAborted': 'Stopped before it finished.',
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
