/** Whether a link leads to another web site, and so belongs in the user's own browser. */
export function isExternalTarget(target: string, mainUrl: string): boolean {
  const to = URL.parse(target);
  const main = URL.parse(mainUrl);
  return to !== null && main !== null && /^https?:$/.test(to.protocol) && to.origin !== main.origin;
}

/**
 * Whether the main window may show an address, with `home` being what the program itself has loaded there. Of the
 * server, that is the shell's page alone: anything else in its place would act with the shell's rights.
 */
export function isAtHome(address: string, home: string): boolean {
  const shown = URL.parse(address);
  const own = URL.parse(home);
  if (!shown || !own) return false;
  return own.protocol === 'file:' ? shown.href === own.href : shown.origin === own.origin && shown.pathname === '/';
}
