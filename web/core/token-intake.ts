import { getToken, TOKEN_KEY } from './api-url.ts';
import { bootUrl, desktopLanguage, urlToken } from './boot-params.ts';
import { t } from './i18n/translate.ts';

/** Stores a token that came with the link, and takes the one-time parameters out of the address bar. */
export function intakeBootAddress(): void {
  if (urlToken && mayStore(urlToken)) localStorage.setItem(TOKEN_KEY, urlToken);

  const address = new URL(bootUrl);
  const spent = urlToken ? [] : ['app'];
  if (urlToken || desktopLanguage) spent.push('token', 'desktop-language');
  if (!spent.some((name) => address.searchParams.has(name))) return;

  for (const name of spent) address.searchParams.delete(name);
  history.replaceState(history.state, '', address);
}

function mayStore(token: string): boolean {
  const stored = getToken();
  // The browser's own dialog, because the shell's do not exist yet.
  return !stored || stored === token || confirm(t('urlTokenSwitch'));
}
