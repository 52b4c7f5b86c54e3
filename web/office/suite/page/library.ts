/*
 * Gathers the suite's modules into two objects, `library` and `builders`, for code that can't
 * import them. Many modules are spread, so their exports lie side by side, and where two share a
 * name the later spread wins; the order of the lines therefore matters. Others keep a key of their
 * own, such as `color`, which has `PRESET` beside its module's exports. A spread copies values
 * once, when this module loads, while the two theme members of `builders` are accessors and stay
 * live.
 */
import { clamp } from '../../../../src/common/clamp.ts';
import { createChart } from '../charts/chart.ts';
import * as color from '../core/color.ts';
import * as data from '../core/data.ts';
import * as dateFields from '../core/date-fields.ts';
import * as dom from '../core/dom.ts';
import * as fontMenu from '../core/font-menu.ts';
import * as fonts from '../core/fonts.ts';
import * as geometry from '../core/geometry.ts';
import * as htmlExport from '../core/html-export.ts';
import * as lookColors from '../core/look-colors.ts';
import { APP_NAME } from '../core/page-identity.ts';
import * as platform from '../core/platform.ts';
import { PRESET } from '../core/preset-colors.ts';
import { mapSymbolChar } from '../core/symbol-fonts.ts';
import * as text from '../core/text.ts';
import * as units from '../core/units.ts';
import { imageSize } from '../files/image-size.ts';
import * as mediaTypes from '../files/media-types.ts';
import { media } from '../files/media.ts';
import { pickFiles } from '../files/pick.ts';
import * as reading from '../files/read.ts';
import { file } from '../files/save.ts';
import { clipart } from '../icons/clipart.ts';
import { icons } from '../icons/icons.ts';
import { about } from '../ui/about.ts';
import * as brushes from '../ui/brush.ts';
import * as colorMenus from '../ui/color-menu.ts';
import { combo } from '../ui/combo.ts';
import { cmd } from '../ui/commands.ts';
import { compatibility } from '../ui/compatibility.ts';
import { dialog, dialogKey, dialogOpen } from '../ui/dialog.ts';
import * as drags from '../ui/drag.ts';
import * as fields from '../ui/fields.ts';
import * as labels from '../ui/labels.ts';
import { lookField } from '../ui/look-field.ts';
import { menuBar, menuKey } from '../ui/menu-bar.ts';
import { addMenuStyles, menuHostFor, menuZoomFor } from '../ui/menu-host.ts';
import { closeMenus, contextMenu, menuOpen } from '../ui/menus.ts';
import { linkDialog, prompt } from '../ui/prompts.ts';
import * as toolbars from '../ui/toolbar.ts';
import { hideTip } from '../ui/tooltips.ts';
import { locale } from './locale.ts';
import { localFonts } from './local-fonts.ts';

/** The suite's own code imports what it needs. This is for code that meets a page at run time: it is all on `L`. */
export const library = {
  APP_NAME,
  ...dom,
  ...data,
  ...text,
  ...units,
  ...geometry,
  ...platform,
  ...lookColors,
  ...htmlExport,
  ...dateFields,
  ...fonts,
  ...fontMenu,
  ...mediaTypes,
  ...reading,
  clamp,
  color: { ...color, PRESET },
  mapSymbolChar,
  localFonts: localFonts.list,
  locale,
  file,
  pickFiles,
  imageSize,
  media,
  icons,
  clipart,
  chart: createChart(() => undefined),
};

/**
 * Holds `scheme` back from the spread of `colors` below, so that `builders` shows only two of its
 * members, through accessors, and not the object itself.
 */
const { scheme, ...colors } = colorMenus;

/** The builders of the toolkit, which are on `ui` of `L`. An app's theme colours are set there too. */
export const builders = Object.defineProperties(
  {
    ...labels,
    ...toolbars,
    ...fields,
    ...colors,
    ...brushes,
    ...drags,
    cmd,
    dialog,
    dialogKey,
    dialogOpen,
    prompt,
    linkDialog,
    about,
    compatibility,
    lookField,
    combo,
    menuBar,
    menuKey,
    menuHostFor,
    menuZoomFor,
    ensureMenuShadowStyles: addMenuStyles,
    closeMenus,
    contextMenu,
    menuOpen,
    hideTip,
  },
  Object.fromEntries(
    (['schemeColors', 'currentDesign'] as const).map((name) => [
      name,
      {
        enumerable: true,
        // Reads `scheme` at each access, so a value set there by other code shows here too.
        // Spreading `builders` into another object would call this once and lose the link.
        get: () => scheme[name],
        // Writes through to the object that the colour menu module exports; a plain property would
        // change only `builders`. The type `never` fits both members, whatever their types are.
        set: (value: never) => {
          scheme[name] = value;
        },
      },
    ]),
  ),
);
