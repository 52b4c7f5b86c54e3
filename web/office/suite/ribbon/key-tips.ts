/*
 * Puts a badge with letters on each tab or control that got a key, and acts on what is typed.
 * `show` collects the targets, lets `assignKeys` share out the keys and starts listening; `press`
 * gathers letters until they name a target, which `choose` then opens, focuses or clicks. Choosing
 * a tab other than File leads on to the badges of its controls. All of this shares `shown`, which
 * is null while no badges are up.
 */
import type { BarKeys } from '../contract.ts';
import { $, $$, h } from '../core/dom.ts';
import { onLook } from '../core/look-colors.ts';
import { cmds } from '../ui/commands.ts';
import { accessKey, plainAmp, stripAmp } from '../ui/labels.ts';
import { assignKeys, type Named } from './key-assignment.ts';
import { FILE_TAB, hasRibbonLayout, type Ribbon } from './ribbon.ts';

/**
 * `tab` is set only for tabs, and `choose` tells them from controls by it.
 */
interface Target extends Named {
  element: HTMLElement;
  tab?: string;
}

/**
 * After each press `typed` is empty or the beginning of at least one key.
 */
interface Shown {
  level: 'tabs' | 'controls';
  keys: Map<string, Target>;
  typed: string;
  badges: HTMLElement[];
}

/**
 * These have names longer than one letter, so `press` would take them for a key that closes the
 * badges.
 */
const MODIFIERS = new Set(['Alt', 'Shift', 'Control', 'Meta']);
/** How far a badge reaches below its control. */
const OVERLAP = 7;
const CONTROLS = ['.tb-btn', '.combo', '.rb-launch'].map((control) => `.rb-groups ${control}`).join(',');

/** Letters over the ribbon's tabs and controls, which stand in for the menu bar's access keys. */
export function createKeyTips(ribbon: () => Ribbon | null): BarKeys {
  let shown: Shown | null = null;

  function hide(): void {
    for (const badge of shown?.badges ?? []) badge.remove();
    shown = null;
    // Removing a listener that isn't there does nothing, so `hide` may be called at any time.
    document.removeEventListener('keydown', onKey, true);
  }

  function show(level: Shown['level']): void {
    const bar = ribbon();
    hide();
    if (!bar) return;
    const keys = assignKeys(level === 'tabs' ? tabTargets(bar) : controlTargets(bar));
    const badges = [...keys].map(([key, { element }]) => badgeOf(key, element));
    document.body.append(...badges);
    shown = { level, keys, typed: '', badges };
    document.addEventListener('keydown', onKey, true);
  }

  function onKey(event: KeyboardEvent): void {
    if (MODIFIERS.has(event.key)) return;
    // Listening in the capture phase and stopping the event keeps the letters out of the document.
    event.preventDefault();
    event.stopPropagation();
    press(event.key);
  }

  function press(key: string): void {
    if (!shown) return;
    if (key === 'Escape' && shown.level === 'controls') {
      show('tabs');
      return;
    }
    // Named keys such as Tab or ArrowLeft close the badges. So does Escape at the level of the
    // tabs, which ends a peek as well.
    if (key.length > 1) {
      hide();
      if (key === 'Escape') ribbon()?.endPeek();
      return;
    }
    // With BO among the keys, B waits for more and O completes it. A letter that leads nowhere
    // clears all that was typed, but the badges stay.
    shown.typed += key.toUpperCase();
    const { keys, typed } = shown;
    const target = keys.get(typed);
    if (target) choose(target);
    else if (![...keys.keys()].some((each) => each.startsWith(typed))) shown.typed = '';
  }

  function choose({ element, tab }: Target): void {
    // The listener has to go first, or it would swallow the keys meant for the menu or field that
    // opens next.
    hide();
    const bar = ribbon();
    if (tab === FILE_TAB.id) {
      bar?.openFileMenu();
    } else if (tab !== undefined) {
      // The tab's panel must be in place before its controls can be found and measured.
      bar?.select(tab);
      show('controls');
    } else if (element.matches('.combo')) {
      $('input', element)?.focus();
    } else {
      element.click();
      bar?.endPeek();
    }
  }

  onLook(hide);
  return {
    active: () => ribbon() !== null && hasRibbonLayout(),
    byKey: (key) => {
      // The letter pressed counts as the first one typed, so a matching tab opens at once. Without
      // a ribbon, `press` finds nothing shown and does nothing.
      show('tabs');
      press(key);
      return true;
    },
    index: () => show('tabs'),
  };
}

function tabTargets({ quickAccess, strip, spec }: Ribbon): Target[] {
  const quick = [...quickAccess.children].map((item, i): Target => {
    const element = $('.tb-btn', item) ?? (item as HTMLElement);
    return { element, label: '', english: '', key: String(i + 1) };
  });
  const all = [FILE_TAB, ...spec.tabs, ...(spec.contextual ?? []).flatMap(({ tabs }) => tabs)];
  // Read from the strip rather than the spec, so that tabs of sets that aren't active get no key.
  const tabs = $$('.rb-tab', strip).map((element): Target => {
    const tab = element.dataset.tab ?? '';
    const label = all.find(({ id }) => id === tab)?.label ?? '';
    const key = accessKey(label)?.toUpperCase() ?? '';
    return {
      element,
      tab,
      label: stripAmp(label),
      english: plainAmp(label),
      ...(/^[A-Z\d]$/.test(key) && { key }),
    };
  });
  return [...quick, ...tabs];
}

function controlTargets({ panel }: Ribbon): Target[] {
  return $$(CONTROLS, panel)
    .filter((element) => element.getClientRects().length > 0)
    .map((element) => {
      const command = cmds[element.dataset.cmd ?? '']?.label ?? '';
      const shown = element.getAttribute('aria-label') ?? element.textContent?.trim() ?? '';
      const label = shown || (element.dataset.tip ?? '') || stripAmp(command);
      return { element, label, english: plainAmp(command) };
    });
}

function badgeOf(key: string, element: HTMLElement): HTMLElement {
  const { left, width, bottom } = element.getBoundingClientRect();
  // A control at left 100, 40 wide, with its bottom at 60 puts the badge at 120 and 53.
  const style = { left: `${left + width / 2}px`, top: `${bottom - OVERLAP}px` };
  return h('div', { class: 'rb-keytip', translate: 'no', 'aria-hidden': 'true', style }, key);
}
