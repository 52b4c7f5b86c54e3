/*
 * Turns a block action whose name begins with "ai-" into a request to the shell's writing service,
 * and returns the answer beside the action that asked for it. The shell is looked up anew at each
 * run, while the busy flag belongs to one runner.
 */
import type { BlockActionPayload, EditorShell, WritingRequest } from './contract.ts';

interface WritingOptions {
  os: () => EditorShell | null | undefined;
  policy: () => string | undefined;
  context: () => unknown;
  buildPrompt: () => WritingRequest['buildPrompt'] | null | undefined;
}

export interface Written {
  action: BlockActionPayload;
  text?: string;
}

/** Has the shell rewrite a text, one at a time; a second request meanwhile is declined with nothing. */
export function createAiWritingRunner(options: WritingOptions) {
  let busy = false;

  return async function run(action: BlockActionPayload): Promise<Written | undefined> {
    const os = options.os();
    const writing = os?.writing;
    if (busy || !writing?.run || !action.name.startsWith('ai-') || action.kind !== 'block') return undefined;
    // Set before the first await, so a run started meanwhile already sees it.
    busy = true;
    os?.setStatus?.({ state: 'thinking', title: /^en/i.test(os.lang ?? '') ? 'AI is working' : 'AI 正在处理' });
    try {
      const answer = await writing.run({
        action: action.name.slice('ai-'.length),
        text: action.source,
        policy: options.policy(),
        context: options.context(),
        buildPrompt: options.buildPrompt() ?? undefined,
      });
      // An answer without text still gives an object here; a declined run gives undefined.
      return { action, text: answer?.text };
    } finally {
      busy = false;
      os?.setStatus?.(null);
    }
  };
}
