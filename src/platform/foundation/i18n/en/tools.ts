/**
 * Wording for what can happen around a tool call before or instead of its result: an unknown name,
 * broken arguments, a refusal, a failure, and the questions put to the user for approval. Refused
 * and unanswered calls have separate texts because they ask for different conduct: after a refusal
 * the agent must not seek the same effect another way, while silence "is not a no" and is to be
 * mentioned at the end. The dots in `tools.approvalResult.approved` build no nested object; the
 * key is one flat string. In the write confirmations {operation} fills a line of its own below the
 * path.
 */
export default {
  'tools.unknownTool': 'There is no tool named "{name}". Use one of the tools you were given, by its exact name.',
  'tools.aborted': 'The call was cancelled.',
  'tools.argumentsCut':
    'Your answer reached its length limit while you were writing this call, so its arguments were cut off and the tool did not run. Write less at once: a long file, for example, in several parts.',
  'tools.argumentsBroken':
    'The arguments are no valid JSON object, so the tool did not run ({error}). Send the call again, complete and correctly escaped.',
  'tools.invalidArgs': "The arguments do not fit this tool's parameters, so it did not run: {errors}",
  'tools.denied':
    'This call was not permitted and did not run. Do not repeat it or reach the same effect another way; go on without it, or tell the user what you need and why.',
  'tools.notAllowed': 'This was not allowed, so it was not done.',
  'tools.unanswered':
    'The user was asked whether this call may run, and nobody answered in time, so it did not run. That is not a no: go on with what needs no approval, and say in the end what is still waiting for it.',
  'tools.exception': 'The tool failed: {message}',
  'tools.approvalResult.approved': '[The user approved this call.]',
  'tools.approvalResult.notApproved': '[The user was asked and did not approve this call.]',
  'tools.emptyLines': '({count} empty lines)',
  'tools.confirmAppWrite':
    'Let the agent write an app? Once opened, an app can do whatever you can do on this desktop. In this conversation, the agent can then go on changing and running it.\nFile: {path}\n{operation}',
  'tools.confirmInstructionsWrite':
    'Allow a change to what the agent is told in every later conversation?\nFile: {path}\n{operation}',
  'tools.confirmInstructionsRead':
    'Should the agent follow these instructions, now and in later conversations? They appeared or changed while a command was running.',
  'tools.confirmOutsideWrite': 'Allow a change outside the workspace?\nFile: {path}\n{operation}',
  'tools.confirmExecCwd': 'Directory: {cwd}',
  'tools.confirmExecEnv': 'Environment: {env}',
  'security.approvedTargetChanged':
    'The file changed after the user approved the write, so nothing was written. Look at it again before you retry.',
} as const;
