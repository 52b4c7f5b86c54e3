/** The maker's domain. It is a reserved one, so that no key can reach a stranger. */
export const KESSAM_DOMAIN = 'kessam.example';

export const KESSAM_API_BASE = `https://api.${KESSAM_DOMAIN}/api/v1`;

/** A page of the gateway that serves the API at `apiBase`; the empty text without a base. */
function gatewayPage(apiBase: string, page: string): string {
  const base = apiBase.trim().replace(/(?<!\/)\/+$/, '');
  return base && base.replace(/\/api\/v\d+$/i, '') + page;
}

export const consoleUrlFromApiBase = (apiBase: string): string => gatewayPage(apiBase, '/console');
export const creditsUrlFromApiBase = (apiBase: string): string => gatewayPage(apiBase, '/console/credits');
export const wizardUrlFromApiBase = (apiBase: string): string => gatewayPage(apiBase, '/wizard');
