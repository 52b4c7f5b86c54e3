import { asText } from '../../../common/json.ts';
import { sleep } from '../../../common/time.ts';
import type { CdpConnection } from '../../../features/browser/own-browser.ts';
import { pageScript } from '../../../features/browser/page-script.ts';
import { assetFile } from '../../../platform/foundation/install-tree.ts';
import { evaluate } from './evaluate.ts';

const START_TIMEOUT_MS = 10_000;
const POLL_MS = 20;

/** What the browser does for the program through an extension, because its debugging interface can't. */
export interface Extension {
  /** Lets the shell's own requests to `host`, and no others, carry the token; without a token, nothing does. */
  setCredential(host: string, token: string): Promise<void>;
  /** Decodes a picture and encodes it again. */
  encodeJpeg(bytes: Uint8Array, quality: number): Promise<Buffer>;
}

/** Loads the program's extension. A browser that refuses it can't show the shell. */
export async function loadExtension(cdp: CdpConnection): Promise<Extension> {
  const { id } = await cdp.send('Extensions.loadUnpacked', { path: assetFile('hosts/desktop/assets/extension') });
  const sessionId = await attachToWorker(cdp, `chrome-extension://${id}/`);
  const run = (script: string) => evaluate(cdp, sessionId, script);

  return {
    async setCredential(host, token) {
      await run(pageScript('hosts/desktop/assets/set-credential.js', { host, token }));
    },
    async encodeJpeg(bytes, quality) {
      const data = Buffer.from(bytes).toString('base64');
      const encoded = await run(pageScript('hosts/desktop/assets/encode-jpeg.js', { data, quality }));
      return Buffer.from(asText(encoded), 'base64');
    },
  };
}

/** The extension's worker starts soon after it is loaded, and lives for as long as somebody is attached. */
async function attachToWorker(cdp: CdpConnection, origin: string): Promise<string> {
  let sessionId = '';
  for (const deadline = Date.now() + START_TIMEOUT_MS; Date.now() < deadline; await sleep(POLL_MS)) {
    sessionId ||= await attachedTo(cdp, origin);
    // The worker can be spoken to a moment before it has the interfaces of an extension.
    if (sessionId && (await evaluate(cdp, sessionId, 'Boolean(globalThis.chrome?.declarativeNetRequest)')))
      return sessionId;
  }
  throw new Error('The browser did not start the extension of the window.');
}

async function attachedTo(cdp: CdpConnection, origin: string): Promise<string> {
  const { targetInfos } = await cdp.send('Target.getTargets', { filter: [{ type: 'service_worker' }] });
  const worker = targetInfos.find(({ url }) => url.startsWith(origin));
  if (!worker) return '';
  return (await cdp.send('Target.attachToTarget', { targetId: worker.targetId, flatten: true })).sessionId;
}
