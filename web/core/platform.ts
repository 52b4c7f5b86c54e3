import type { Language } from '../../src/common/language.ts';
import { desktopLanguage } from './boot-params.ts';

export type OsStyle = 'macos' | 'windows';

/** The window style native to this machine. Everything that is not Windows gets the macOS style. */
export function detectPlatformStyle(): OsStyle {
  const { userAgentData, platform }: Navigator & { userAgentData?: { platform?: string } } = navigator;
  return /^win/i.test(userAgentData?.platform || platform) ? 'windows' : 'macos';
}

export function browserLanguage(): Language {
  return /^zh/i.test(desktopLanguage || navigator.language) ? 'zh-CN' : 'en';
}

export function prefersReducedTransparency(): boolean {
  return matchMedia('(prefers-reduced-transparency: reduce)').matches;
}

export function prefersReducedMotion(): boolean {
  return matchMedia('(prefers-reduced-motion: reduce)').matches;
}
