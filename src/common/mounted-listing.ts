/**
 * The listing of a mounted folder that the shell puts before a message, in either language. An opener without a
 * closer matches too, without its group, so that the scan stays linear.
 */
const LISTING =
  /(?:^|\n)(?:（已挂载本地目录「|\(Mounted local folder ")[\s\S]*?(?:(请基于该目录协助我：|Please help me with this folder: )\s*|$)/g;

/** The message as people see it: without the folder listings that are meant for the model. */
export function stripMountedDirDraft(text: string): string {
  return text.replace(LISTING, (whole, closer?: string) => (closer ? '\n' : whole)).replace(/^\n+/, '');
}
