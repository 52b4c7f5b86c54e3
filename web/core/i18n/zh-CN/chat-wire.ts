/*
 * Chinese texts for attachments and citations in a message, together with the drafts and hints
 * around them. The notes are read by the model and also serve to recognise sent messages, so they
 * are more than display text.
 */
import type en from '../en/chat-wire.ts';
import type { Translation } from '../translation.ts';

/**
 * The full-width brackets, colons and “｜” belong to the wording of a note. Swapping them for ASCII
 * signs changes the text just as a new word would.
 */
export default {
  uploadedNote: '（已上传文件：{path}）',
  uploadedImageNote: '（已上传图片：{path}）',
  mountedDirNote: '（已附加文件夹：{path}）',
  citedAppNote: '（引用应用：{title}｜标识：{key}｜目录：{dir}）',
  citedSkillNote: '（请使用技能：{name}）',
  citedMcpNote: '（请使用 MCP 服务：{name}）',
  citedFileNote: '（引用工作区文件：{path}）',
  citedKbEntryNote: '（引用知识条目：{name}）',
  citedKbEntryKbNote: '（引用知识条目：{name}｜知识库：{kb}）',
  filesDraftLead: '请看一下这些文件。',
  appDraftLead: '请看一下上面引用的应用，简要说说它的用途，再问我想怎么处理。',
  mentionDraftLead: '请看一下上面引用的内容，简要说说它是什么，再问我想怎么处理。',
  askOstrelDraft: '请处理文件 {path}：',
  dirDraft:
    '（已挂载本地目录「{name}」，来自我的电脑，共 {count} 项。请按下列路径读取，文件会在首次读取时传过来。这些都是副本，修改它们不会改动我的目录。\n{listing}\n）\n',
  dirDraftLead: '请基于该目录协助我：',

  dirMounted: '已附加“{name}”，共 {count} 项',
  dirMountFailed: '无法读取该文件夹',
  dirPickUnsupported: '当前浏览器无法选择文件夹，可以试试直接把文件夹拖进来。',
  workspacePickTitle: '选择工作目录',
  chatGuideImageHandoff: '想怎么处理这张图片？描述内容、提取文字、修图都可以…',
  chatGuideVoice:
    '可以提问、交代任务，也可以把文件或文件夹拖进来。输入 **@** 可引用技能或文件。\n\n不想打字？按住 **{key}** 直接说。',
  chatGuideVoiceNoHotkey:
    '可以提问、交代任务，也可以把文件或文件夹拖进来。输入 **@** 可引用技能或文件。\n\n不想打字？点一下麦克风直接说。',
} satisfies Translation<typeof en>;
