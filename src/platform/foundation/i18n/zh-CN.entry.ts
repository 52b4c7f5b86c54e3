// The Chinese dictionary. It is an entry of its own so that only a process that speaks Chinese loads it.
export { default as config } from './zh-CN/config.ts';
export { default as schema } from './zh-CN/schema.ts';
export { default as tools } from './zh-CN/tools.ts';
export { default as toolsExec } from './zh-CN/tools-exec.ts';
export { default as toolsFiles } from './zh-CN/tools-files.ts';
export { default as llm } from './zh-CN/llm.ts';
export { default as message } from './zh-CN/message.ts';
export { default as runtime } from './zh-CN/runtime.ts';
export { default as toolTitles } from './zh-CN/tool-titles.ts';
export { default as security } from './zh-CN/security.ts';
export { default as sessions } from './zh-CN/sessions.ts';
export { default as memory } from './zh-CN/memory.ts';
export { default as skills } from './zh-CN/skills.ts';
export { default as automation } from './zh-CN/automation.ts';
export { default as prompt } from './zh-CN/prompt.ts';
export { default as server } from './zh-CN/server.ts';
export { default as harness } from './zh-CN/harness.ts';
