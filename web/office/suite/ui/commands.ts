import { errorMessage } from '../../../../src/common/errors.ts';
import type { Command, CommandSpec } from '../contract.ts';
import { bus } from '../core/bus.ts';
import { t } from '../page/i18n.ts';
import { hooks } from './hooks.ts';
import { msg } from './message.ts';

/** Every action of the app by its id. Menus, buttons, keys and the embedding page all run it through `exec`. */
export const cmds: Record<string, Command> = {};

export function cmd(id: string, spec: CommandSpec): Command {
  // A label may be a getter, which copying by value would freeze.
  const command = Object.defineProperties({ id }, Object.getOwnPropertyDescriptors(spec)) as Command;
  cmds[id] = command;
  return command;
}

export function exec(id: string, arg?: unknown, context?: unknown): unknown {
  const command = cmds[id];
  if (!command) {
    console.warn('unknown command', id);
    return undefined;
  }
  if (!enabled(id)) return undefined;
  hooks.beforeExec();
  const result = attempt(() => command.run(arg, context));
  refresh();
  window.dispatchEvent(new CustomEvent('mo-command', { detail: { id, result } }));
  return result;
}

/** A command that fails, at once or later, says so. Whoever asked for a promise still gets it as it is. */
function attempt(run: () => unknown): unknown {
  try {
    const result = run();
    if (result instanceof Promise) result.catch(tellFailure);
    return result;
  } catch (error) {
    tellFailure(error);
    return undefined;
  }
}

function tellFailure(error: unknown): void {
  console.error(error);
  void msg(t('That action could not be completed: {0}', errorMessage(error)), { icon: 'warn' });
}

export function enabled(id: string): boolean {
  const command = cmds[id];
  return command !== undefined && (!command.enabled || Boolean(command.enabled()));
}

export function checked(id: string): boolean {
  return Boolean(cmds[id]?.checked?.());
}

interface Control {
  element: HTMLElement;
  update: () => void;
}

let controls: Control[] = [];
let asked = false;

/** Keeps a control's state current for as long as it is in the page. */
export function refreshed(element: HTMLElement, update: () => void = () => showState(element)): void {
  controls.push({ element, update });
}

/** Brings every control up to date, once in the next frame however often it is asked. */
export function refresh(): void {
  if (asked) return;
  asked = true;
  requestAnimationFrame(() => {
    asked = false;
    // One that was never shown may still come; one that was and is gone will not be seen again.
    for (const control of controls) if (control.element.isConnected) control.update();
    bus.emit('ui-refresh');
  });
}

/** Forgets the controls of a bar that is built anew. */
export function forgetControls(container: HTMLElement): void {
  controls = controls.filter(({ element }) => !container.contains(element));
}

function showState(element: HTMLElement): void {
  const command = cmds[element.dataset.cmd ?? ''];
  if (!command) return;
  const usable = !command.enabled || Boolean(command.enabled());
  (element as HTMLButtonElement).disabled = !usable;
  element.classList.toggle('dis', !usable);
  if (command.checked) {
    const on = Boolean(command.checked());
    element.classList.toggle('on', on);
    element.setAttribute('aria-pressed', String(on));
  }
  const swatch = command.swatch?.();
  if (swatch) element.style.setProperty('--icon-swatch', swatch);
}
