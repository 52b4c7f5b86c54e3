// The English dictionary: one line for each area file, and the same line in zh-CN.entry.ts.
export { default as config } from './en/config.ts';
export { default as schema } from './en/schema.ts';
export { default as tools } from './en/tools.ts';
export { default as toolsExec } from './en/tools-exec.ts';
export { default as toolsFiles } from './en/tools-files.ts';
