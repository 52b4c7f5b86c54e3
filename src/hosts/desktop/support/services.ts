// The addresses of the maker's services for the desktop application, and what may be sent to them.

import { KESSAM_DOMAIN } from '../../../common/gateway-links.ts';
import { KESSAM_PRESET, normalizeApiBaseURL } from '../../../platform/foundation/gateway-preset.ts';
import { DesktopSupportError } from './error.ts';

export interface ServiceCredential {
  baseURL: string;
  apiKey: string;
}

const RELEASES_PATH = '/api/v1/ostrel/desktop/releases';
/** Where updates were tried out once. Settings may still name these, and they no longer answer. */
const FORMER_UPDATE_ORIGINS = [`http://test.${KESSAM_DOMAIN}`, `http://test.${KESSAM_DOMAIN}:8080`];

/** The services that belong to a gateway; both are empty when its address is of no use. */
export function kessamDesktopServices(apiBaseURL = KESSAM_PRESET.baseURL) {
  const base = normalizeApiBaseURL(apiBaseURL);
  const api = /\/api\/v\d+$/i.test(base) ? base : `${base}/api/v1`;
  try {
    if (!base) return { feedbackURL: '', updateBaseURL: '' };
    return {
      feedbackURL: gatewayServiceURL(`${api}/ostrel/desktop/feedback`, base),
      updateBaseURL: gatewayServiceURL(`${api}/ostrel/desktop/releases/`, base),
    };
  } catch {
    return { feedbackURL: '', updateBaseURL: '' };
  }
}

/**
 * The address of a service as it is used. Plain HTTP will do only where the signed-in gateway itself speaks it: the
 * chats and the key go that way already.
 */
export function gatewayServiceURL(raw: string, gatewayBaseURL = ''): string {
  if (!raw) return '';
  const url = URL.parse(raw);
  const gateway = URL.parse(normalizeApiBaseURL(gatewayBaseURL));
  const isBare = url && !url.username && !url.password && !/[?#]/.test(raw);
  const isSafe = url?.protocol === 'https:' || (url?.protocol === 'http:' && url.origin === gateway?.origin);
  if (!isBare || !isSafe) throw new DesktopSupportError('invalidService');
  return url.href;
}

/** The same for an address that ships with the program, which has no gateway to go by. */
export function serviceURL(raw: string): string {
  return gatewayServiceURL(raw);
}

/** The address under which the releases lie. */
export function updateServiceURL(raw: string, gatewayBaseURL = ''): string {
  const url = URL.parse(raw);
  const isFormer =
    url && FORMER_UPDATE_ORIGINS.includes(url.origin) && url.pathname.replace(/\/$/, '') === RELEASES_PATH;
  return gatewayServiceURL(isFormer ? new URL(url.pathname, KESSAM_PRESET.baseURL).href : raw, gatewayBaseURL);
}

/** The header that ties a report to the user's account. It is only for the gateway that issued the key. */
export function feedbackAuthorization(endpoint: string, credential: ServiceCredential | null): string {
  const key = credential?.apiKey.trim();
  const receiver = URL.parse(endpoint);
  const gateway = URL.parse(normalizeApiBaseURL(credential?.baseURL));
  if (!key || !receiver || !gateway || !/^https?:$/.test(receiver.protocol)) return '';
  return receiver.origin === gateway.origin ? `Bearer ${key}` : '';
}
