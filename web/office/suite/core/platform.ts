/**
 * Detects Apple and mobile devices; MacIntel with several touch points counts as mobile.
 */
const { platform, userAgent, maxTouchPoints } = navigator;

export const isMac = /Mac|iPhone|iPad/.test(platform || userAgent);
export const isMobile = /Android|iPhone|iPad|iPod/.test(userAgent) || (platform === 'MacIntel' && maxTouchPoints > 1);
