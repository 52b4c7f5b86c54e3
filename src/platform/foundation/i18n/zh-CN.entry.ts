// The Chinese dictionary. It is an entry of its own so that only a process that speaks Chinese loads it.
export { default as config } from './zh-CN/config.ts';
export { default as schema } from './zh-CN/schema.ts';
export { default as tools } from './zh-CN/tools.ts';
export { default as toolsExec } from './zh-CN/tools-exec.ts';
export { default as toolsFiles } from './zh-CN/tools-files.ts';
