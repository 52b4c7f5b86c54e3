import { WS_OPS } from '../../../common/protocol/names.ts';
import type { ServiceHost } from '../../../features/app-services/service-host.ts';
import type { Connection } from '../bus/bus.ts';
import type { OpHandlers } from '../bus/dispatch.ts';

/** The channels between an app's window and its service. */
export function serviceOps(host: ServiceHost<Connection>): OpHandlers {
  return {
    [WS_OPS.serviceOpen]: (conn, msg) => host.open(conn, msg),
    [WS_OPS.serviceSend]: (conn, msg) => host.send(conn, msg),
    // The envelope's empty `sid` is no field of the app's message.
    [WS_OPS.serviceCtrl]: (conn, msg) => host.ctrl(conn, { ...msg, sid: msg.sid || undefined }),
    [WS_OPS.serviceClose]: (conn, msg) => host.close(conn, msg),
  };
}
