/*
 * Runs a tool for an app once the user's rules admit it, and takes in the user's answers to the
 * prompts. A call passes `admitted` first; then the tool runs in a lent runtime, where it may
 * raise a question of its own through `confirm`. Both kinds of prompt go through `requestAppPerm`,
 * and `appPerm` delivers the answer that settles them.
 */
import { runToolCall, type OnToolDelta } from '../../../agent/tools/pipeline.ts';
import { argumentLines, legible } from '../../../agent/tools/question.ts';
import { genId } from '../../../common/ids.ts';
import { asRecord, asText, asTrimmed } from '../../../common/json.ts';
import { WS_OPS } from '../../../common/protocol/names.ts';
import type { InvokeResult } from '../../../common/protocol/payloads/invoke.ts';
import { isBarredToApps, type AppTools } from '../apps/app-tools.ts';
import type { AppPermissions } from '../apps/permissions.ts';
import type { Connection } from '../bus/bus.ts';
import type { OpHandlers, OpRequest } from '../bus/dispatch.ts';
import type { Core } from '../core.ts';

/** Apps calling tools directly, and the user's say in that. */
export function invokeOps({ bus, settings: { t } }: Core, tools: AppTools, permissions: AppPermissions): OpHandlers {
  const { requestAppPerm } = permissions;

  // The order counts: a barred tool is refused even if the list would allow it, and a listed one
  // runs without a prompt. Whatever is left is put to the user.
  async function admitted(conn: Connection, name: string, app: string, args: object): Promise<boolean> {
    if (isBarredToApps(name)) return false;
    if (tools.appToolAllowed(name)) return true;
    const shown = legible(argumentLines(asRecord(args)).join('\n'), t);
    const decision = await requestAppPerm(conn, { kind: 'allowlist', name, app, args: shown });
    // Both `once` and `always` admit this call; `always` also lists the tool for later ones.
    if (decision === 'always') tools.grantAppTool(name);
    return decision !== 'deny';
  }

  async function handleInvoke(conn: Connection, msg: OpRequest<'invoke'>, name: string): Promise<InvokeResult> {
    const app = asText(msg.app);
    const args = asRecord(msg.args);
    if (!(await admitted(conn, name, app, args))) {
      // `denied` tells the app that the user said no. For a barred tool it is false, since nobody
      // was asked.
      return { ok: false, error: t('web.toolNotAllowed', { name }), denied: !isBarredToApps(name) };
    }

    // Set by `confirm` while the tool runs and read after it, to tell a refusal by the user from a
    // tool that failed by itself.
    let denied = false;
    const confirm = async (text: string) => {
      denied = (await requestAppPerm(conn, { kind: 'confirm', name, app, text })) === 'deny';
      return !denied;
    };
    // Each piece goes out under the request's own message, ahead of the final `invoke_result`.
    const onDelta: OnToolDelta = (_call, text, { kind }) =>
      bus.reply(conn, msg, { e: 'invoke_delta', name, text, kind });
    const { content, meta } = await tools.withAppRuntime(name, ({ registry, context }) =>
      runToolCall(
        { id: genId('inv'), name, arguments: args },
        registry,
        { ...context, confirm, sandboxKey: `invoke:${conn.id}` },
        msg.stream === true ? onDelta : undefined,
      ),
    );
    if (meta.isError) return { ok: false, error: content, denied };
    return { ok: true, result: content, data: meta.data, file: meta.file, plan: meta.plan };
  }

  return {
    async [WS_OPS.invoke](conn, msg) {
      const name = asText(msg.name);
      bus.reply(conn, msg, { e: 'invoke_result', name, ...(await handleInvoke(conn, msg, name)) });
    },

    [WS_OPS.appPerm](conn, { id, decision, app, appId, reqId }) {
      // An app must not answer its own prompt.
      if (asTrimmed(app) || asTrimmed(appId)) bus.sendError(conn, undefined, t('web.appPermShellOnly'), reqId);
      else permissions.answer(conn, asText(id), decision);
    },
  };
}
