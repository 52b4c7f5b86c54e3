import { runToolCall } from '../../../agent/tools/pipeline.ts';
import { genId } from '../../../common/ids.ts';
import { asRecord } from '../../../common/json.ts';
import type { AppTools } from '../apps/app-tools.ts';
import type { Core } from '../core.ts';

/** Gives `runInvoke`, the tool calls of app services. Nobody can be asked there, so only the allow list counts. */
export function createServiceInvoke({ settings: { t } }: Core, { appToolAllowed, withAppRuntime }: AppTools) {
  return async function runInvoke(name: string, args?: unknown) {
    if (!appToolAllowed(name)) throw new Error(t('web.toolNotAllowed', { name }));
    const call = { id: genId('sinv'), name, arguments: asRecord(args) };
    const result = await withAppRuntime(name, ({ registry, context }) => runToolCall(call, registry, context));
    if (result.meta?.isError) throw new Error(result.content);
    return { text: result.content, data: result.meta?.data, file: result.meta?.file };
  };
}
