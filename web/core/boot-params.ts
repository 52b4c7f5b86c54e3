/** The page's address as it was at load, before the one-time parameters were taken out of it. */
export const bootUrl = new URL(location.href);

/** An access token handed over by a link. */
export const urlToken = bootUrl.searchParams.get('token') ?? '';

/** The desktop host's language, which stands in for the browser's for as long as the page lives. */
export const desktopLanguage = bootUrl.searchParams.get('desktop-language') ?? '';

/** The page was loaded to verify an app, not to be used by a person. */
export const BOOT_VERIFY = bootUrl.searchParams.get('verify') === '1';

const MARKET_APP_ID = /^mivo\.[a-z0-9][a-z0-9._-]{0,63}$/;
const PLAIN_APP_ID = /^[A-Za-z0-9][\w-]{0,63}$/;
const DOTTED_APP_ID = /^(?!mivo\.)[a-z0-9][a-z0-9._-]{0,63}$/;

/** The one app that a link asks to open, or the empty text. */
export const BOOT_APP = bootAppId(bootUrl.searchParams.get('app'));

/** The app id named by a link's parameter; the empty text when it is no id. */
export function bootAppId(raw: string | null | undefined): string {
  const id = raw?.trim() ?? '';
  return [MARKET_APP_ID, PLAIN_APP_ID, DOTTED_APP_ID].some((form) => form.test(id)) ? id : '';
}
