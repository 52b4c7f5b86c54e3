import { isKessamApiBaseURL, normalizeApiBaseURL } from '../../foundation/gateway-preset.ts';
import { KESSAM_DOMAIN } from '../../foundation/service-addresses.ts';

const API_SUFFIX = /\/api\/v\d+$/i;

/** Whether the base has the form that the gateway's server software gives it. Other relays use that form too. */
export function isParluneApiBase(baseURL: string | undefined): boolean {
  return API_SUFFIX.test(normalizeApiBaseURL(baseURL));
}

/** Whether the host is the gateway's domain or lies below it. */
export function isKessamHost(baseURL: string | undefined): boolean {
  const host = URL.parse(normalizeApiBaseURL(baseURL))?.hostname ?? '';
  return `.${host}`.endsWith(`.${KESSAM_DOMAIN}`);
}

/** Whether the base URL by itself proves to be the gateway. */
export function isAccountBillingBaseURL(baseURL: string | undefined): boolean {
  return (isKessamHost(baseURL) && isParluneApiBase(baseURL)) || isKessamApiBaseURL(baseURL);
}

/** Where the gateway's web pages are; "" for an empty base. */
export function consoleOriginForApiBase(baseURL: string | undefined): string {
  return normalizeApiBaseURL(baseURL).replace(API_SUFFIX, '');
}

export function authURLsForApiBase(baseURL: string | undefined): { authorize: string; exchangeCode: string } | null {
  const origin = consoleOriginForApiBase(baseURL);
  return origin ? { authorize: `${origin}/auth`, exchangeCode: `${origin}/api/v1/auth/keys` } : null;
}

const apiURL =
  (path: string) =>
  (baseURL: string | undefined): string => {
    const base = normalizeApiBaseURL(baseURL);
    return base && `${base}${isParluneApiBase(base) ? '' : '/api/v1'}${path}`;
  };

export const accountURLForApiBase = apiURL('/account');
export const creditsURLForApiBase = apiURL('/credits');
export const beansURLForApiBase = apiURL('/beans');
export const keyURLForApiBase = apiURL('/key');
