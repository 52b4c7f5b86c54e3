import { asText } from '../../../common/json.ts';
import { WS_OPS } from '../../../common/protocol/names.ts';
import type { OpHandlers } from '../bus/dispatch.ts';
import type { MountFetcher } from '../files/mount-fetch.ts';

/** Folders that the browser has mounted into a session. */
export function mountOps(mounts: MountFetcher): OpHandlers {
  return {
    [WS_OPS.mountFetched]: (_conn, { reqId, ok }) => mounts.fetched(asText(reqId), Boolean(ok)),
  };
}
