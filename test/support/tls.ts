/*
 * Makes a self-signed certificate with openssl, puts it in the process's default CA list and
 * serves HTTPS with it on the loopback interface. Cleanup is registered once the server listens,
 * and it undoes both the trust and the server.
 */
import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import type { RequestListener } from 'node:http';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { getCACertificates, setDefaultCACertificates } from 'node:tls';
import { tempDir } from './home.ts';
import { whenDone } from './lifetime.ts';

/** The loopback port of a server with a certificate for `host` that this process trusts until the test ends. Needs openssl. */
export async function serveTls(host: string, handler: RequestListener): Promise<number> {
  const file = join(tempDir(), 'origin.pem');
  // Split at spaces, so `host` must not contain one.
  const args = `req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -subj /CN=${host} -keyout`.split(' ');
  // The key goes to the file after `-keyout`, while the certificate comes back on standard output.
  const cert = execFileSync('openssl', [...args, file], { encoding: 'utf8', stdio: 'pipe' });
  // Setting the list replaces it entirely, so the former one is kept for the cleanup.
  const trusted = getCACertificates();
  setDefaultCACertificates([cert]);
  const server = createServer({ cert, key: readFileSync(file) }, handler);
  // Port 0 lets the system choose a free one, which is read from the address below.
  await once(server.listen(0, '127.0.0.1'), 'listening');
  whenDone(() => {
    setDefaultCACertificates(trusted);
    // `close` alone would leave active connections open.
    server.close().closeAllConnections();
  });
  return (server.address() as AddressInfo).port;
}
