// The English dictionary: one line for each area file, and the same line in zh-CN.entry.ts.
export { default as config } from './en/config.ts';
export { default as schema } from './en/schema.ts';
export { default as tools } from './en/tools.ts';
export { default as toolsExec } from './en/tools-exec.ts';
export { default as toolsFiles } from './en/tools-files.ts';
export { default as llm } from './en/llm.ts';
export { default as message } from './en/message.ts';
export { default as runtime } from './en/runtime.ts';
export { default as toolTitles } from './en/tool-titles.ts';
export { default as security } from './en/security.ts';
export { default as sessions } from './en/sessions.ts';
export { default as memory } from './en/memory.ts';
export { default as skills } from './en/skills.ts';
export { default as automation } from './en/automation.ts';
export { default as prompt } from './en/prompt.ts';
export { default as server } from './en/server.ts';
export { default as harness } from './en/harness.ts';
