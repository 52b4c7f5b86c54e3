import type { ToolContext } from '../../agent/tools/context.ts';
import { PATH_PARAMETER } from '../../agent/tools/parameters.ts';
import { fail, ok, type ToolResult } from '../../agent/tools/result.ts';
import { defineTool, type Tool } from '../../agent/tools/tool.ts';
import { errorMessage } from '../../common/errors.ts';
import { asText } from '../../common/json.ts';
import type { DeliveredFile } from '../../common/message/record.ts';
import type { I18n, MessageKey, Translate } from '../../platform/foundation/i18n/i18n.ts';
import { defineTraits } from '../../platform/foundation/tool-traits.ts';
import { type Delivery, deliveredFile } from '../workspace/delivered-file.ts';
import { checkPathSupplied } from '../workspace/supplied-path.ts';
import type { DeliveryRequest, DeliveryResult } from './messaging.ts';

const ERROR_KEYS = new Map<string, MessageKey>([
  ['no-plugin', 'messageTool.errNoPlugin'],
  ['ambiguous-plugin', 'messageTool.errAmbiguousPlugin'],
  ['im-unavailable', 'messageTool.errImUnavailable'],
  ['no-contacts', 'messageTool.errNoContacts'],
  ['cross-disabled', 'messageTool.errCrossDisabled'],
  ['not-found', 'messageTool.errSessionNotFound'],
]);

defineTraits('message', {
  describe({ target, session_id, plugin }, t) {
    const to = target === 'session' ? asText(session_id) || '?' : asText(plugin) || 'im';
    return t('tools.describeMessage', { target: asText(target), to });
  },
});

/** Lets the agent write to a chat contact or into another session on its own initiative. */
export function createMessageTool({ getI18n }: { getI18n(): I18n }): Tool {
  const { t } = getI18n();
  return defineTool({
    name: 'message',
    description: t('messageTool.toolDescription'),
    parameters: {
      type: 'object',
      properties: {
        target: { type: 'string', enum: ['im', 'session'], description: t('messageTool.paramTarget') },
        text: { type: 'string', description: t('messageTool.paramText') },
        plugin: { type: 'string', description: t('messageTool.paramPlugin') },
        peer: { type: 'string', description: t('messageTool.paramPeer') },
        session_id: { type: 'string', description: t('messageTool.paramSessionId') },
        wake: { type: 'boolean', description: t('messageTool.paramWake') },
        files: { type: 'array', items: PATH_PARAMETER, description: t('messageTool.paramFiles') },
      },
      required: ['target', 'text'],
    },
    danger: 'safe',
    handler({ target, text, plugin = '', peer = '', session_id: id = '', wake = false, files = [] }, ctx) {
      const message = {
        target,
        text: text.trim(),
        plugin: plugin.trim(),
        peer: peer.trim(),
        sessionId: id.trim(),
        wake,
      };
      return send(
        message,
        files.filter((path) => path.trim()),
        ctx,
        getI18n().t,
      );
    },
  });
}

async function send(
  message: Omit<DeliveryRequest, 'files' | 'from'>,
  paths: string[],
  ctx: ToolContext,
  t: Translate,
): Promise<ToolResult> {
  const { messaging, sessionId, channel } = ctx;
  if (!messaging) return fail(t('messageTool.unavailable'));
  if (!message.text && paths.length === 0) return fail(t('messageTool.emptyText'));

  const files: DeliveredFile[] = [];
  for (const path of paths) {
    await checkPathSupplied(path, ctx, { mustExist: true });
    const delivery = deliveredFile(path, ctx);
    if (!delivery.ok) return fail(fileProblem(path, delivery, t));
    files.push(delivery.file);
  }
  try {
    return report(await messaging.send({ ...message, files, from: { sessionId, channel } }), t);
  } catch (error) {
    return fail(t('messageTool.failed', { error: errorMessage(error) }));
  }
}

function fileProblem(path: string, refusal: Extract<Delivery, { ok: false }>, t: Translate): string {
  if (refusal.problem === 'refused') return t('messageTool.fileBad', { path, reason: refusal.reason });
  return refusal.problem === 'outside' ? t('messageTool.fileOutside', { path }) : t('messageTool.fileIsDir', { path });
}

function report(result: DeliveryResult, t: Translate): ToolResult {
  if (!result.ok) {
    const key = ERROR_KEYS.get(result.error) ?? 'messageTool.failed';
    return fail(t<MessageKey>(key, { error: result.error || 'unknown', ...result.vars }));
  }
  if (result.kind === 'im')
    return ok(t('messageTool.sentIm', { plugin: result.plugin, count: result.sent, total: result.total }));
  const { sid } = result;
  if (result.kind === 'wake') return ok(t('messageTool.sentWake', { sid }));
  return ok(result.pushedIm ? t('messageTool.sentSessionIm', { sid }) : t('messageTool.sentSession', { sid }));
}
