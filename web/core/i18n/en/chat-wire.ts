// What the model reads about a message's attachments. Sent messages are recognised by these texts, and the back end
// knows some of their beginnings, so a change of wording leaves old messages unrecognised.
export default {
  uploadedNote: '(uploaded file: {path})',
  uploadedImageNote: '(uploaded image: {path})',
  mountedDirNote: '(attached folder: {path})',
  citedAppNote: '(cited app: {title} | id: {key} | directory: {dir})',
  citedSkillNote: '(use this skill: {name})',
  citedMcpNote: '(use this MCP server: {name})',
  citedFileNote: '(cited workspace file: {path})',
  citedKbEntryNote: '(cited knowledge entry: {name})',
  citedKbEntryKbNote: '(cited knowledge entry: {name} | knowledge base: {kb})',
  filesDraftLead: 'Please look at these files.',
  appDraftLead: 'Look at the app cited above, tell me briefly what it does, and ask what I would like to do with it.',
  mentionDraftLead: 'Look at what is cited above, tell me briefly what it is, and ask what I would like to do with it.',
  askOstrelDraft: 'Please handle the file {path}: ',
  dirDraft:
    '(Mounted local folder "{name}" from my computer, {count} entries. Read its files by the paths below; each is fetched when it is first read. They are copies: changing one does not change my folder.\n{listing}\n)\n',
  dirDraftLead: 'Please help me with this folder: ',

  dirMounted: '“{name}” is attached, with {count} items',
  dirMountFailed: 'The folder couldn’t be read',
  dirPickUnsupported: 'This browser can’t open folders. Try dragging the folder in instead.',
  workspacePickTitle: 'Choose the Folder to Work In',
  chatGuideImageHandoff: 'What should I do with this image? Describe it, extract its text, edit it…',
  chatGuideVoice:
    'Ask a question, hand me a task, or drop in a file or folder. Type **@** to bring in a skill or a file.\n\nRather talk? Hold **{key}** and speak.',
  chatGuideVoiceNoHotkey:
    'Ask a question, hand me a task, or drop in a file or folder. Type **@** to bring in a skill or a file.\n\nRather talk? Click the microphone and speak.',
} as const;
