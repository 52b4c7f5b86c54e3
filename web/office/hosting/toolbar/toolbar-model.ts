import { computed, shallowRef, triggerRef, watch } from 'vue';
import { isEnglish } from '../../markdown/texts.ts';
import type { CommandHost, ToolbarState } from '../hosts/command-host.ts';
import {
  freezeMenuItems,
  READONLY_EXEC,
  sizeName,
  styleName,
  type ToolbarButton,
  type ToolbarColor,
  type ToolbarGroup,
  toolbarGroups,
  type ToolbarItem,
  type ToolbarOption,
} from './catalogue.ts';

const NOTHING: ToolbarState = { font: '', size: '', style: '' };

/** The fixed choices, then the others that aren't among them yet. */
export function mergeSelOptions(
  base: readonly ToolbarOption[],
  extra: readonly Partial<ToolbarOption>[],
): ToolbarOption[] {
  const merged = [...base];
  const known = new Set(base.map(({ v }) => v));
  for (const { v = '', l } of extra) {
    const value = String(v);
    if (value && known.has(value)) continue;
    known.add(value);
    merged.push({ v: value, l: l || value });
  }
  return merged;
}

const VALUE_OF: Readonly<Record<string, 'style' | 'font' | 'size' | 'page'>> = {
  style: 'style',
  font: 'font',
  size: 'size',
  page: 'page',
};

/** The colour that a colour button applies until another one is picked. */
const FIRST_COLOR: Readonly<Record<string, number>> = { fontColor: 1, fillColor: 3 };

interface ToolbarProps {
  readonly format: string;
  readonly readonly: boolean;
  readonly host?: CommandHost | null;
}

export type ToolbarModel = ReturnType<typeof createToolbarModel>;

/** What a toolbar shows of its document, read anew after every `refresh`. */
export function createToolbarModel(props: ToolbarProps) {
  /** Triggered by every notice of the host, so that whoever read it reads it anew. */
  const host = shallowRef<CommandHost>({});
  watch(
    () => props.host,
    (given) => (host.value = given ?? {}),
    { immediate: true, flush: 'sync' },
  );
  const refresh = () => triggerRef(host);

  const lastColors = shallowRef<Record<string, ToolbarColor>>({});

  const state = computed(() => host.value.state?.() ?? NOTHING);
  const checked = (id: string) => host.value.checked?.(id) ?? false;
  const enabled = (id: string) => host.value.enabled?.(id) ?? true;
  const visible = (id: string) => host.value.visible?.(id) !== false;

  function menuItems(button: ToolbarButton): ToolbarItem[] {
    const items =
      button.id === 'freezePanes' ? freezeMenuItems(checked('freezePanes'), state.value.freezeRow) : button.items;
    return (items ?? []).filter(({ id }) => visible(id));
  }

  const isShown = (button: ToolbarButton) =>
    visible(button.id) && (button.kind !== 'menu' || menuItems(button).length > 0);

  const offered = computed(() => toolbarGroups(props.format, props));
  // As one text, so that a notice which hides nothing doesn't make the bar fit itself anew.
  const hidden = computed(() =>
    offered.value
      .flat()
      .filter((button) => !isShown(button))
      .map(({ id }) => id)
      .join(' '),
  );
  const groups = computed<ToolbarGroup[]>(() => {
    if (!hidden.value) return offered.value;
    const ids = new Set(hidden.value.split(' '));
    return offered.value.map((group) => group.filter(({ id }) => !ids.has(id))).filter(({ length }) => length > 0);
  });

  function valueOf(id: string): string {
    const key = VALUE_OF[id];
    return String((key && state.value[key]) ?? '');
  }

  function optionsOf({ id, options = [] }: ToolbarButton): ToolbarOption[] {
    const { fonts = [], sizes = [], pages = 0 } = state.value;
    const value = valueOf(id);
    const current = value ? [value] : [];
    switch (id) {
      case 'font':
        return mergeSelOptions(
          options,
          [...fonts, ...current].map((v) => ({ v })),
        );
      case 'size': {
        const merged = mergeSelOptions(
          options,
          [...sizes, ...current].map((v) => ({ v, l: sizeName(v) })),
        );
        // Without their Chinese names, sizes stand in the order of their numbers.
        return isEnglish() ? merged.toSorted((a, b) => Number(a.v) - Number(b.v)) : merged;
      }
      case 'page':
        return Array.from({ length: pages }, (_, i) => ({ v: String(i + 1), l: `${i + 1} / ${pages}` }));
      case 'style':
        return mergeSelOptions(
          options,
          current.map((v) => ({ v, l: styleName(v) })),
        );
      default:
        return options;
    }
  }

  function labelOf(button: ToolbarButton): string {
    const value = valueOf(button.id);
    if (button.id === 'page') return value && `${value} / ${state.value.pages ?? 0}`;
    const choices = optionsOf(button);
    const chosen = choices.find(({ v }) => v === value);
    // A style that the host doesn't tell is the plain one. A font that it doesn't tell is not known.
    return (chosen ?? (button.id === 'style' ? choices[0] : undefined))?.l ?? '';
  }

  function colorOf({ id, colors = [] }: ToolbarButton): ToolbarColor | undefined {
    const last = lastColors.value[id];
    return colors.find(({ v }) => v === last?.v) ?? colors[FIRST_COLOR[id] ?? 0];
  }

  /** Runs a command unless the document doesn't allow it now; tells whether it ran. */
  function run(id: string, value?: string): boolean {
    if (!enabled(id) || (props.readonly && !READONLY_EXEC.has(id))) return false;
    host.value.exec?.(id, value);
    refresh();
    return true;
  }

  function pickColor(button: ToolbarButton, color: ToolbarColor): void {
    lastColors.value = { ...lastColors.value, [button.id]: color };
  }

  return {
    refresh,
    groups,
    checked,
    enabled,
    visible,
    menuItems,
    valueOf,
    optionsOf,
    labelOf,
    colorOf,
    run,
    pickColor,
  };
}
