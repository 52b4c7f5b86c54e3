/**
 * Supplies the English wording for six agent tools that deal with dialogue and delegation: asking
 * the user questions, keeping a plan, judging its steps, looking at sessions, running sub-agents
 * and sending messages. For each tool, a description and parameter notes guide the model's call,
 * and result or error texts steer what it does next. The tools refer to one another: setting a
 * plan leads to reflect, and the session tool's "list" provides the ids that the message tool
 * needs. Names in braces stand for values that the caller supplies.
 */
export default {
  'clarifyTool.toolDescription':
    "Ask the user one or more structured questions (single choice, multiple choice or free text) and wait for the answers. Use it before large or costly work when the request can be read in ways that lead to different results, or when a decision is the user's to make. Don't use it for what you can find out yourself, or to ask permission for a tool call: the system asks for approvals itself. Put everything into one call, at most about four questions, and prefer choices to free text. You get each question back with its answer, or a note that nobody answered.",
  'clarifyTool.paramTitle': 'A short heading, at most 40 characters.',
  'clarifyTool.paramIntro': 'One sentence on why you are asking.',
  'clarifyTool.paramQuestions': 'The questions, the most important first.',
  'clarifyTool.paramId': 'An identifier; q1, q2, … by default.',
  'clarifyTool.paramPrompt': 'The question, understandable on its own.',
  'clarifyTool.paramType': '"single" (default) picks one option, "multi" several, "text" takes free text.',
  'clarifyTool.paramOptions':
    'Required for "single" and "multi": two to five distinct options, the one you recommend first.',
  'clarifyTool.paramOptionId': 'An identifier; o1, o2, … by default.',
  'clarifyTool.paramOptionLabel': 'A few words; this is what comes back as the answer.',
  'clarifyTool.paramOptionDescription': 'What choosing it would mean.',
  'clarifyTool.paramAllowOther': 'Let the user type an answer of their own. Use this instead of an "Other" option.',
  'clarifyTool.paramAllowNote': 'Let the user add a remark to their choice.',
  'clarifyTool.paramOptional': 'The question may be left unanswered.',
  'clarifyTool.paramPlaceholder': 'For "text": an example answer, shown in the empty field.',
  'clarifyTool.empty': 'There was no usable question. Each needs a prompt, and a choice question needs options.',
  'clarifyTool.unavailable':
    'Nobody can be asked on this channel. Go on with sensible defaults, and state your assumptions in your reply.',
  'clarifyTool.imDeferred':
    "The questions were sent to the chat. End your turn without repeating them; the answer will be the user's next message.",
  'clarifyTool.cancelled':
    "The questions were not answered. Don't ask again: go on with sensible defaults, and state your assumptions in your reply.",
  'clarifyTool.resultHeader': 'The user answered:',
  'clarifyTool.ansNone': '(nothing chosen)',
  'clarifyTool.ansEmpty': '(left empty)',
  'clarifyTool.ansOther': 'other: {text}',
  'clarifyTool.ansNote': ' (note: {text})',
  'clarifyTool.imKindSingle': 'choose one',
  'clarifyTool.imKindMulti': 'choose any',
  'clarifyTool.imKindText': 'in your own words',
  'clarifyTool.imOtherOption': 'Or something else: just say what.',
  'clarifyTool.imReplyHint': 'Reply here, for example "1A 2BC", or in your own words.',

  'planTool.toolDescription':
    'Keep a step-by-step plan for the current task; the user sees it as a live checklist. Set one before work of three or more distinct steps, and skip it for questions and small changes. Step 1 becomes active at once: do it, check it, then call reflect to move on. Setting a plan again replaces it and its progress, so when things change, set only the steps that remain. The plan is shown to you before every step and is not kept across restarts.',
  'planTool.paramAction': '"set" makes a plan from steps, "show" prints it, "clear" drops it.',
  'planTool.paramSteps': 'For "set": the steps in order, usually three to seven.',
  'planTool.paramIntent': "What the step achieves, in one line of the user's language.",
  'planTool.paramVerify': 'How you will see that it is done, such as a test that passes.',
  'planTool.empty': 'There is no plan.',
  'planTool.cleared': 'The plan was cleared.',
  'planTool.needSteps': 'A plan needs steps, each with an intent.',
  'planTool.setDone':
    'Plan set, steps: {count}\n{list}\n\nBegin with step {step}: {intent}\nIt is done when: {verify}\nThen call reflect.',

  'reflectTool.toolDescription':
    'Judge the active step of your plan, once you have done it and checked it. If it passed, the next step becomes active, and after the last one the plan is closed. If not, the step stays active for another attempt. Go by what you saw, not by what you expect. Needs a plan from the plan tool.',
  'reflectTool.paramPassed': "Whether the step's check was met.",
  'reflectTool.paramNote': 'The evidence, or what went wrong, in a sentence.',
  'reflectTool.noPlan': 'There is no plan to reflect on. Make one with the plan tool if the task needs it.',
  'reflectTool.alreadyDone': 'Every step has already passed.',
  'reflectTool.noNote': 'none given',
  'reflectTool.retry':
    'Step {step} has not passed yet: {intent}\nReason: {note}\nIt is done when: {verify}\nTry another way, or change the plan if the step cannot be done.',
  'reflectTool.nextStep': 'Step {prev} passed. Next is step {step}: {intent}\nIt is done when: {verify}',
  'reflectTool.allDone':
    'The plan is complete, steps passed: {total}. Give the user the result and say how it was checked.\n{note}',

  'sessionTool.toolDescription':
    'Look at this conversation and the user\'s other sessions. Use "list" and then "summary" to recall what was discussed elsewhere; for lasting facts about the user, use memory instead. "set_title" and "compact" act on the current session only. Compaction happens by itself when the context fills up, so call it only when the user asks.',
  'sessionTool.paramAction':
    '"get": a session\'s facts. "list": recent sessions. "summary": its stored summary, or else up to 5,000 characters of its dialogue. "set_title": rename. "compact": replace the older messages by a summary.',
  'sessionTool.paramTitle': 'For "set_title": at most 60 characters; empty removes the title.',
  'sessionTool.paramId': 'For "get" and "summary": a session id from "list"; the current session by default.',
  'sessionTool.paramLimit': 'For "list": 20 by default, at most 100.',
  'sessionTool.paramFormat': 'For "get" and "list": "text" (default), or "json", which adds times and further fields.',
  'sessionTool.notFound': 'There is no session "{id}". Find the id with "list".',
  'sessionTool.infoId': 'Session: {id}',
  'sessionTool.infoTitle': 'Title: {title}',
  'sessionTool.infoChannel': 'Channel: {channel}',
  'sessionTool.infoModel': 'Model: {model}',
  'sessionTool.infoMessages': 'Messages: {count}, turns: {turns}',
  'sessionTool.infoTask': 'Scheduled task: {name}',
  'sessionTool.infoContext': 'Context in use: {pct}%',
  'sessionTool.infoHasSummary': 'Its older messages have been summarised.',
  'sessionTool.titleSet': 'The title is now "{title}".',
  'sessionTool.titleCleared': 'The title was removed; the session is shown as "{fallback}".',
  'sessionTool.listEmpty': 'There are no recent sessions with messages.',
  'sessionTool.listHeader': 'Sessions, newest first ({count}):',
  'sessionTool.listRow': '- {title} [{id}] {status}, {channel}, messages: {count}',
  'sessionTool.summaryNoContent': 'That session has no messages yet.',
  'sessionTool.compactCurrentOnly': 'Only the current session can be compacted. Leave out the id.',
  'sessionTool.compactDone': 'The older messages were replaced by a summary. Context in use: {pct}%.',
  'sessionTool.compactNothing': 'The conversation is short enough: there was nothing to compact.',
  'sessionTool.compactFailed': 'The summary could not be written, and the history is unchanged: {error}',

  'subagentTool.toolDescription':
    'Hand tasks to sub-agents: agents with your tools and a fresh context, which work in parallel and end with a report. They see nothing of this conversation and cannot ask the user, so each task must stand alone. "run" starts several and returns all their reports, and is usually what you want; "fork" starts one and returns its id at once, for you to "await" later. Reports are cut at 6,000 characters, so have long results written to a file. Not worth it for what you can do in a few calls.',
  'subagentTool.paramAction':
    '"run": start tasks and wait. "fork": start task and go on. "await": wait for id or ids, or for all. "status", "kill": one by id. "list": all.',
  'subagentTool.paramTask': 'For "fork": the whole assignment, with its goal, context, limits and what to report.',
  'subagentTool.paramName': 'A short label that the user sees.',
  'subagentTool.paramDir':
    'A folder in the workspace, created if need be, that becomes its workspace. By default it shares yours.',
  'subagentTool.paramModel': '"provider/model"; the default model unless given.',
  'subagentTool.paramTasks': 'For "run": one entry for each sub-agent, with the fields of "fork".',
  'subagentTool.paramId': "A sub-agent's id.",
  'subagentTool.paramIds': 'For "await": several ids.',
  'subagentTool.paramTimeout':
    'For "run" and "await": the longest wait in milliseconds, after which they keep running. No limit by default.',
  'subagentTool.taskRequired': '"fork" needs a task.',
  'subagentTool.tasksRequired': '"run" needs tasks, a list whose entries each have a task.',
  'subagentTool.idRequired': 'Give the sub-agent\'s id; "list" shows them.',
  'subagentTool.notFound': 'There is no sub-agent {id}; "list" shows those that exist.',
  'subagentTool.forked':
    'Started "{name}" with the id {id}. Go on with other work, and collect its report with "await".',
  'subagentTool.forkError': '"{name}" could not be started: {error}',
  'subagentTool.errMaxDepth': 'Sub-agents can be nested only {max} deep. Do this work yourself.',
  'subagentTool.errMaxParallel': 'At most {max} sub-agents can run at once. Await one before you start another.',
  'subagentTool.row': '{name} [{id}]: {status}, {secs} s, folder {dir}',
  'subagentTool.errorBody': 'Error: {error}',
  'subagentTool.resultBody': 'Report:\n{result}',
  'subagentTool.timedOut': 'The wait timed out and some are still running. Await them again, or kill them.',
  'subagentTool.aborted': 'The turn was interrupted, and the sub-agents were stopped.',
  'subagentTool.killRequested': '{id} is being stopped.',
  'subagentTool.killNoop': '{id} has already ended ({status}).',
  'subagentTool.listEmpty': 'There are no sub-agents.',
  'subagentTool.listHeader': 'Sub-agents ({count}):',

  'messageTool.toolDescription':
    "Send a message somewhere other than this conversation: to the user's contacts on a connected chat platform, or into another session. Use it for notifications the user has asked for, and to pass work between sessions. Never use it to answer here: your reply is delivered anyway. The message goes out at once and cannot be taken back. Works only while the web server runs.",
  'messageTool.paramTarget': '"im" for a chat platform, "session" for another session.',
  'messageTool.paramText': 'The message, understandable without this conversation. May be empty when you send files.',
  'messageTool.paramPlugin': 'For "im": the channel plugin; needed only when several have contacts.',
  'messageTool.paramPeer':
    'For "im": one contact\'s chat id. Without it, every contact of the plugin gets the message.',
  'messageTool.paramSessionId': 'For "session": its id, from the session tool\'s "list".',
  'messageTool.paramWake':
    'For "session": have its agent act on the message now. Otherwise it is only added to the history.',
  'messageTool.paramFiles':
    'Paths of files to attach. They reach chat platforms only; for a session, name the paths in the text.',
  'messageTool.unavailable': 'Messages cannot be sent from here; that needs the web server ("ostrel web").',
  'messageTool.emptyText': 'Give a text, or files to send.',
  'messageTool.fileBad': '{path} cannot be sent: {reason}',
  'messageTool.fileIsDir': '{path} is a folder. Pack it into an archive, or send its files.',
  'messageTool.fileOutside':
    "{path} lies outside the workspace, and the user's settings don't allow sending such files.",
  'messageTool.errNoPlugin':
    'No running chat platform has a contact yet. The user has to connect one and write to the bot first.',
  'messageTool.errAmbiguousPlugin': 'Several platforms have contacts. Name one as plugin: {plugins}.',
  'messageTool.errImUnavailable': 'Nothing was delivered: {plugin} is not running or cannot be reached.',
  'messageTool.errNoContacts': '{plugin} has no such contact. A person becomes one by pairing with the bot.',
  'messageTool.errCrossDisabled': 'The user has turned off messages between sessions (session.crossSessionMessaging).',
  'messageTool.errSessionNotFound':
    'That session does not exist or cannot be opened. Check the id with the session tool\'s "list".',
  'messageTool.failed': 'The message was not sent: {error}',
  'messageTool.sentIm': 'Sent through {plugin} to {count} of {total} chats.',
  'messageTool.sentWake': 'Delivered to session {sid}; its agent will take it up.',
  'messageTool.sentSession': 'Added to the history of session {sid}.',
  'messageTool.sentSessionIm': 'Added to session {sid} and sent to its chat.',
} as const;
