/*
 * Puts the language from the address, else the stored choice, on the root element, where i18n.ts
 * reads it.
 */
import { languageOf } from './head.ts';

const lang = languageOf(window);
const choice = new URLSearchParams(location.search).get('lang') ?? lang.get();
const resolved = lang.resolve(choice, navigator.languages ?? [navigator.language]);
document.documentElement.lang = resolved === 'qps' ? 'qps-ploc' : resolved;
