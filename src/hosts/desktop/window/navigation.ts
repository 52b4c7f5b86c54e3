/** Whether a link leads to another web site, and so belongs in the user's own browser. */
export function isExternalTarget(target: string, mainUrl: string): boolean {
  const to = URL.parse(target);
  const main = URL.parse(mainUrl);
  return to !== null && main !== null && /^https?:$/.test(to.protocol) && to.origin !== main.origin;
}

/**
 * Whether the main window may show an address, with `home` being where the program itself has led it. Of the server,
 * that is the shell's page alone: anything else in its place would act with the shell's rights.
 */
export function isAtHome(address: string, home: string): boolean {
  const shown = URL.parse(address);
  return shown !== null && shown.origin === URL.parse(home)?.origin && shown.pathname === '/';
}
