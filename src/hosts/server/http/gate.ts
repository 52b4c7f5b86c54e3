import type { IncomingMessage } from 'node:http';
import type { Core } from '../core.ts';
import { authorized, isAllowedWsOrigin, trustedRequest, type Binding } from './access.ts';

/** Who may talk to this server, over HTTP and over the WebSocket alike. */
export interface Gate {
  trustedRequest(req: IncomingMessage): boolean;
  originAllowed(req: IncomingMessage): boolean;
  authorized(req: IncomingMessage, url: URL): boolean;
  /** Whether the request comes from the page that verifies apps. */
  isVerifier(req: IncomingMessage, url: URL): boolean;
}

export function createGate({ endpoint, settings, desktopProfile }: Core): Gate {
  const desktop = desktopProfile !== undefined;
  const binding = (): Binding => ({
    host: endpoint.bindHost,
    port: endpoint.port,
    allowedOrigins: settings.config.web.allowedOrigins,
    // The desktop's window adds the credential to what any page of 127.0.0.1 asks for, whichever port it came from.
    refusesSameSite: desktop,
  });
  return {
    trustedRequest: (req) => trustedRequest(req, binding()),
    originAllowed: ({ headers }) => isAllowedWsOrigin(headers.origin, { ...binding(), requestHost: headers.host }),
    authorized: (req, url) => authorized(req, url, { token: endpoint.accessToken, desktop }),
    isVerifier: (req, url) => authorized(req, url, { token: endpoint.verifierToken, desktop }),
  };
}
