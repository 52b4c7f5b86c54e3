/*
 * Turns three mount messages into disk and slot changes. Attaching cleans the name, writes a
 * skeleton of the listed paths under the slot's mounts root and enters the name in the slot's set.
 * Detaching only takes the name out of that set, and a fetch notice goes on to the fetcher under
 * its request id.
 */
import { join } from 'node:path';
import { asText } from '../../../common/json.ts';
import { WS_OPS } from '../../../common/protocol/names.ts';
import { type OpHandlers, Refusal } from '../bus/dispatch.ts';
import type { Core } from '../core.ts';
import { type MountFetcher, mountsRoot } from '../files/mount-fetch.ts';
import { sanitizeMountName, writeMountSkeleton } from '../files/mount-skeleton.ts';
import type { Slots } from '../sessions/slots.ts';

/** Folders that the browser has mounted into a session. */
export function mountOps({ bus, settings: { t } }: Core, slots: Slots, mounts: MountFetcher): OpHandlers {
  return {
    [WS_OPS.mountAttach](conn, msg) {
      const slot = slots.require(msg.sid);
      const name = sanitizeMountName(msg.name);
      if (!name) throw new Refusal(t('web.mountNameInvalid'));
      // Comes before the name is added, so a skeleton that throws leaves no mount in the set.
      writeMountSkeleton(join(mountsRoot(slot), name), msg.paths);
      slot.mounts.add(name);
      slot.lastActive = Date.now();
      bus.reply(conn, msg, { e: 'mount_attached', sid: slot.sid, name });
    },

    // What has been fetched stays on disk, for the next attach.
    [WS_OPS.mountDetach]: (_conn, { sid, name }) => slots.get(sid)?.mounts.delete(sanitizeMountName(name)),

    [WS_OPS.mountFetched]: (_conn, { reqId, ok }) => mounts.fetched(asText(reqId), Boolean(ok)),
  };
}
