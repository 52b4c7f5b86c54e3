/*
 * Shows or changes the theme, accent and wallpaper of the web desktop. Without an argument it
 * reads the current config; `set <field> <value>` looks up the field's parser, which returns the
 * text to store or null. Only a value that parsed reaches `saveAndReload`, under `web.appearance`.
 */
import { fail, ok } from '../../agent/tools/result.ts';
import { isWebUrl } from '../../common/urls.ts';
import type { Command } from './runtime.ts';
import { saveAndReload, writing } from './settings.ts';

const APPEARANCE_THEMES = ['dark', 'light', 'auto'];
const WALLPAPER_PRESETS = ['wave', 'mesh', 'aurora', 'nebula', 'forest', 'mono'];
const BACK_TO_DEFAULT = /^(?:none|default|clear)$/i;

const isColour = (text: string) => /^#[\da-f]{3,8}$/i.test(text.trim());

/** For each field, the value to store for a text (null when it is not valid), and the complaint. */
const FIELDS = new Map([
  ['theme', { parse: parseTheme, invalid: 'ostrel.appearanceInvalidTheme' as const }],
  ['accent', { parse: parseAccent, invalid: 'ostrel.appearanceInvalidAccent' as const }],
  ['wallpaper', { parse: parseWallpaper, invalid: 'ostrel.appearanceInvalidWallpaper' as const }],
]);

export const appearance: Command = ({ harness }, argument) => {
  const { t } = harness.i18n;
  const presets = WALLPAPER_PRESETS.join(' | ');
  const shown = (value: string) => value || t('ostrel.appearanceDefault');

  if (!argument) {
    const { theme, accent, wallpaper } = harness.config.web.appearance;
    return ok(
      t('ostrel.appearanceCurrent', { theme: theme || 'dark', accent: shown(accent), wallpaper: shown(wallpaper) }),
    );
  }

  // The last group takes the rest of the line, so a gradient may contain spaces. Without a match
  // the names stay undefined and the usage is shown.
  const [, name, text] = /^set (\S+) (.+)$/.exec(argument) ?? [];
  if (!name || !text) return fail(t('ostrel.appearanceUsage', { presets }));
  const field = name.toLowerCase();
  const rule = FIELDS.get(field);
  if (!rule) return fail(t('ostrel.appearanceInvalidField', { field }));
  const value = rule.parse(text);
  // Compared with null and not tested for truth, because the empty string is a valid value: it
  // stands for the default.
  if (value === null) return fail(t(rule.invalid, { value: text, presets }));

  return writing(harness, () => {
    const error = saveAndReload(harness, `web.appearance.${field}`, value);
    if (error) return fail(t('ostrel.appearanceSetReloadFailed', { field, error }));
    return ok(t('ostrel.appearanceSetDone', { field, value: shown(value) }));
  });
};

/**
 * The parsers are function declarations, which are hoisted; `FIELDS` above could not yet use them
 * as constants.
 */
function parseTheme(text: string): string | null {
  return APPEARANCE_THEMES.find((theme) => theme === text.toLowerCase()) ?? null;
}

function parseAccent(text: string): string | null {
  if (BACK_TO_DEFAULT.test(text)) return '';
  // Exactly six digits, unlike wallpaper colours: `#abc` is refused here.
  return /^#[\da-f]{6}$/i.test(text) ? text : null;
}

function parseWallpaper(text: string): string | null {
  if (BACK_TO_DEFAULT.test(text)) return '';
  // A text without a colon leaves `kind` empty and falls through to the presets.
  const [, kind = '', rest = ''] = /^(\w+):\s*(.*)$/.exec(text) ?? [];
  switch (kind.toLowerCase()) {
    case 'color':
      return isColour(rest) ? `color:${rest}` : null;
    case 'gradient':
      // Two valid colours are enough, and other parts may stand among them: `gradient:135deg,
      // #112233, #445566` has two in three parts. It is stored as typed.
      return rest.split(',').filter(isColour).length >= 2 ? text : null;
    case 'image':
      // Every start of the desktop would ask the web for it, with whatever the address tells.
      return rest && !isWebUrl(rest) ? `image:${rest}` : null;
    default:
      return WALLPAPER_PRESETS.find((preset) => preset === text.toLowerCase()) ?? null;
  }
}
