/** Judged by the browser, whatever the look of the windows. */
export function isMacBrowser(): boolean {
  const { userAgentData, platform, userAgent } = navigator as Navigator & { userAgentData?: { platform?: string } };
  return /mac/i.test(userAgentData?.platform || platform || userAgent || '');
}
