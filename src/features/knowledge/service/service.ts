/*
 * Routes what the host sends: a boot goes to the kernel slot, a call to an operation of the kernel
 * that the slot lends out, and a parent answer to the host link. Slot and link are shared by all
 * calls, which may overlap, so answers, deltas and errors carry the call's id. A tool call runs in
 * a context rebuilt from what crossed the pipe, while an api call gets just its argument list.
 */
import { createToolContext } from '../../../agent/tools/context.ts';
import { errorMessage } from '../../../common/errors.ts';
import { asList, asRecord } from '../../../common/json.ts';
import { createI18n } from '../../../platform/foundation/i18n/i18n.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import type { KnowledgeKernel } from '../kernel.ts';
import { operationNamed } from '../kernel/lazy-operations.ts';
import { createHostLink } from './host-link.ts';
import { createKernelSlot } from './kernel-slot.ts';
import { type Answer, BOOT_ID, type Call, type CallContext, type HostLine, type ServiceLine } from './protocol.ts';

/** The service's side of the protocol. Calls are served as they arrive, and answered as they end. */
export function createKnowledgeService(send: (line: ServiceLine) => void) {
  const host = createHostLink(send);
  const slot = createKernelSlot(send, host);

  function buildCtx(
    id: string,
    { sessionId, bound, workspaceRoot, format, structuredOutput, channel }: CallContext = {},
  ) {
    // An empty list is remembered too; only a missing one is skipped.
    if (sessionId && bound) host.rememberBound(sessionId, bound);
    const ctx = createToolContext({
      sessionId,
      structuredOutput: format === 'json' || structuredOutput === true,
      channel: channel || 'web',
      security: slot.securityFor(workspaceRoot),
      i18n: createI18n(slot.settings().config),
      // Read anew each time, whereas the translations above are fixed when the context is built.
      getConfig: () => slot.settings().config,
      kbPrints: [],
      emitDelta: (text, meta) => send({ t: 'delta', id, payload: { text, kind: meta?.kind ?? 'text' } }),
    });
    return { ...ctx, format };
  }

  async function serve(kernel: KnowledgeKernel, id: string, { op, name, args, ctx }: Call): Promise<Answer> {
    const started = Date.now();
    // Called once the awaited work is done, so `ms` covers it, and a call that throws leaves no
    // line here.
    const log = (detail: object) =>
      slot.logger().debug(EVENTS.knowledge.rpc, { op, ...detail, ms: Date.now() - started });
    if (op === 'tool') {
      const given = asRecord(args);
      const context = buildCtx(id, ctx);
      const data = await kernel.tool.handler(given, context);
      log({ action: given.action, target: given.target });
      // The prints are read after the handler has ended, from the context it was given. With none,
      // the length 0 spreads to nothing and the answer has no `prints` field.
      return { data, ...(context.kbPrints?.length && { prints: context.kbPrints }) };
    }
    if (op !== 'api') throw new Error(`unknown op: ${op}`);
    const operation = name === 'snapshot' ? kernel.promptSnapshot : operationNamed(kernel, name);
    if (!operation) throw new Error(`unknown api: ${name}`);
    // The arguments are positional: a list of two becomes two parameters, with the kernel as
    // `this`.
    const data: unknown = await Reflect.apply(operation, kernel, asList(args));
    log({ name });
    return { data };
  }

  async function handleCall(id: string, call: Call): Promise<Answer> {
    if (call.op !== 'reload') return slot.use((kernel) => serve(kernel, id, call));
    // Awaited so that the snapshot is taken after the boot. If it rejects, the error goes out
    // under this call's id, not under `BOOT_ID`.
    await slot.requestBoot(call);
    return slot.use((kernel) => ({ data: kernel.promptSnapshot() }));
  }

  const refuse = (id: string) => (error: unknown) => send({ t: 'err', id, error: errorMessage(error) });

  return {
    close: () => slot.close(),

    handleLine(this: void, line: HostLine): void {
      switch (line.t) {
        case 'boot':
          return void slot.requestBoot(line).catch(refuse(BOOT_ID));
        case 'call':
          // Not waited for, so a slow call does not hold up the next line. The catch comes last
          // and thus also reports a failure to send the answer.
          return void handleCall(line.id, line)
            .then((answer) => send({ t: 'ok', id: line.id, ...answer }))
            .catch(refuse(line.id));
        case 'parent-ok':
        case 'parent-err':
          return host.settle(line);
      }
    },
  };
}
