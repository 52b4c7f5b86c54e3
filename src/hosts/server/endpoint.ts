import { randomBytes } from 'node:crypto';
import { isIPv6 } from 'node:net';
import { asText } from '../../common/json.ts';
import { pkgVersion } from '../../platform/foundation/version.ts';
import { tokenEquals } from './http/access.ts';
import type { WebServerOptions } from './options.ts';

/** Where the server listens, and the token that admits to it. */
export interface Endpoint {
  readonly bindHost: string;
  /** The port asked for, and from `listen` on the one that was bound. */
  port: number;
  /** Never empty. */
  readonly accessToken: string;
  readonly generatedToken: boolean;
  /** Admits the page in which the agent's apps are tried out, and to no more than that takes. */
  readonly verifierToken: string;
  /** Which values came from the host rather than from the configuration file. */
  readonly overrides: { host: boolean; port: boolean; token: boolean };
  readonly version: string;
  readonly startedAt: number;
  address(): ServerAddress;
  /** An address that opens the shell once. Everybody can see a browser's command line, which is where it ends up. */
  singleUseUrl(): string;
  /** The path with which the shell opens, if `key` comes from such an address and is still good. */
  redeem(key: string): string | undefined;
}

export interface ServerAddress {
  host: string;
  port: number;
  /** Opens the shell. It carries the token, except in desktop mode. */
  url: string;
  token: string;
  generatedToken: boolean;
}

export function createEndpoint(options: WebServerOptions): Endpoint {
  const { host, port, token, inheritedToken, desktopProfile } = options;
  const { web } = options.config;
  const bindHost = host || web.host || '127.0.0.1';
  // The desktop host's token opens its own window alone, so the one that the configuration gives to others won't do.
  const chosenToken = token ?? (desktopProfile ? '' : asText(web.token));
  const accessToken = chosenToken || inheritedToken || randomBytes(24).toString('base64url');
  const generatedToken = !chosenToken;

  let openingKey = '';

  const endpoint: Endpoint = {
    bindHost,
    port: port ?? web.port,
    accessToken,
    generatedToken,
    verifierToken: randomBytes(24).toString('base64url'),
    overrides: { host: Boolean(host), port: port !== undefined, token: token !== undefined },
    version: pkgVersion(),
    startedAt: Date.now(),
    address() {
      const query = desktopProfile ? '' : `/?token=${encodeURIComponent(accessToken)}`;
      const url = `http://${shownHost(bindHost)}:${endpoint.port}${query}`;
      return { host: bindHost, port: endpoint.port, url, token: accessToken, generatedToken };
    },
    singleUseUrl() {
      openingKey = randomBytes(24).toString('base64url');
      return `http://${shownHost(bindHost)}:${endpoint.port}/?open=${openingKey}`;
    },
    redeem(key) {
      if (!openingKey || !tokenEquals(openingKey, key)) return undefined;
      openingKey = '';
      return `/?token=${encodeURIComponent(accessToken)}`;
    },
  };
  return endpoint;
}

function shownHost(host: string): string {
  if (host === 'localhost') return '127.0.0.1';
  return isIPv6(host) ? `[${host}]` : host;
}
