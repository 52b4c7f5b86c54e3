// What an app can put into its window's title bar, in the form in which the window frame draws it.

type Callback<Args extends unknown[] = []> = ((...args: Args) => unknown) | null;

export interface TitleStatus {
  /** "idle" or "thinking". */
  state: string;
  title: string;
}

export interface ModelSelect {
  options: string[];
  value: string;
  usage: string;
  searchable: boolean;
  onChange: Callback<[model: string]>;
  onRefresh: Callback;
}

export interface PlanBadge {
  icon: string;
  text: string;
  title: string;
  done: boolean;
  onClick: Callback;
}

export interface TitleMenuCommand {
  kind?: undefined;
  label: string;
  icon: string;
  danger: boolean;
  enabled: boolean;
  selected: boolean;
  onClick: Callback;
}

/** The choice of where the window's chat pane sits. */
export interface TitleMenuChatPlace {
  kind: 'chatPlace';
  label: string;
  value: 'mid' | 'end';
  right: string;
  center: string;
  rightTitle: string;
  centerTitle: string;
  onClick: Callback<[place: 'mid' | 'end']>;
}

export type TitleMenuEntry = TitleMenuCommand | TitleMenuChatPlace;

export interface TitleAction {
  icon: string;
  iconUrl: string;
  title: string;
  enabled: boolean;
  /** Drawn as pressed. */
  open: boolean;
  wideOnly: boolean;
  align: 'leading' | 'center' | 'trailing';
  onClick: Callback;
}

export interface TitleTab {
  key: string;
  label: string;
  title: string;
  on: boolean;
  dirty: boolean;
}

export interface TitleTabs {
  items: TitleTab[];
  addTitle: string;
  closeTitle: string;
  onPick: Callback<[key: string]>;
  onClose: Callback<[key: string]>;
  onMenu: Callback<[event: MouseEvent, key: string]>;
  onAdd: Callback<[event: MouseEvent]>;
  tools: { icon: string; title: string; open: boolean; onClick: () => unknown }[];
}

export interface TitleSearchItem {
  id: string;
  icon: string;
  label: string;
  sub: string;
  group: string;
  kind: string;
  /** The label in runs, each matching the query (`m`) or not. */
  marks: { t: string; m: boolean }[] | null;
  dismissible: boolean;
  query?: string;
  entryId?: string;
  filter: Record<string, unknown> | null;
}

export interface TitleSearch {
  placeholder: string;
  hint: string;
  value: string;
  panelOpen: boolean;
  hintText: string;
  items: TitleSearchItem[];
  /** The highlighted item, or -1. */
  active: number;
  onInput: Callback<[value: string]>;
  onKeydown: Callback<[event: KeyboardEvent]>;
  onClear: Callback;
  onFocus: Callback;
  onBlur: Callback;
  onPick: Callback<[item: TitleSearchItem]>;
  onDismiss: Callback<[item: TitleSearchItem]>;
}
