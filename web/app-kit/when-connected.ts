import { hasErrorCode } from '../../src/common/errors.ts';
import { WS_DISCONNECTED } from '../../src/common/protocol/request.ts';
import type { Os } from '../shell/api/app-api.ts';

/** Does `work`, and where there is no connection for it, does it again when there is one. */
export async function whenConnected<Value>({ bus }: Pick<Os, 'bus'>, work: () => Promise<Value>): Promise<Value> {
  for (;;) {
    // The connection may be back before its loss is told.
    const { promise: back, resolve } = Promise.withResolvers<void>();
    const stop = bus.on('ws:open', () => resolve());
    try {
      return await work();
    } catch (error) {
      if (!hasErrorCode(error, WS_DISCONNECTED)) throw error;
      await back;
    } finally {
      stop();
    }
  }
}
