import type { DangerLevel } from '../../agent/tools/audit.ts';
import { splitSlashCommand } from '../../common/slash-command.ts';

/** The only settings that the model may write. All others are the user's to change. */
export const MODEL_CONFIG_KEYS = ['ui.language', 'ui.stream', 'agent.maxIterations', 'llm.defaultModel'];

/** The leading slash is optional; `raw` always has it. */
export function parseCommand(input = ''): { word: string; argument: string; raw: string } {
  const text = input.trim();
  const raw = text.startsWith('/') ? text : `/${text}`;
  return { ...splitSlashCommand(raw), raw };
}

export function commandDanger(input?: string): DangerLevel {
  const { word, argument } = parseCommand(input);
  return needsApproval(word, argument) ? 'confirm' : 'safe';
}

function needsApproval(word: string, argument: string): boolean {
  switch (word) {
    case 'config':
      // Any other key is refused anyway, so there is nothing to ask about.
      return MODEL_CONFIG_KEYS.includes(/^set (\S+)/.exec(argument)?.[1] ?? '');
    case 'model':
      return /^default\b/.test(argument);
    case 'app':
      return /^(?:remove|rm|uninstall|import)\b/i.test(argument);
    case 'task':
      return /^(?:add|update|rm|remove|on|off|run)\b/i.test(argument);
    case 'restart':
      return argument !== 'status';
    case 'plugin':
    case 'plugins':
      return /^setup\b/i.test(argument);
    default:
      return false;
  }
}
