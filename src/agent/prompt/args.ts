import type { PlanStep } from '../../common/plan.ts';
import type { SkillRecord } from '../../common/skill.ts';
import type { I18n } from '../../platform/foundation/i18n/i18n.ts';
import type { Paths } from '../../platform/foundation/paths.ts';
import type { AgentsMd } from '../agents-md.ts';
import type { MemoryProvider } from '../memory/store.ts';
import type { SubagentBrief } from '../subagents/records.ts';

/** Facts about the running program. */
export interface PromptInstance {
  version: string;
  sessionId: string;
  sessionRestored: boolean;
  model: string;
  provider: string;
  language: string;
  languageSource: string;
  languageConfigured: string;
  configPath: string;
  paths: Paths;
  approval: string;
  skillDirs: readonly string[];
}

export interface TerminalFacts {
  cols: number;
  rows: number;
  term: string;
  color: boolean;
  trueColor: boolean;
}

export interface PromptPlugin {
  name: string;
  enabled: boolean;
}

/** What the system prompt and the environment context are built from. */
export interface PromptArgs {
  i18n: I18n;
  channel: string;
  workspaceRoot: string;
  instance?: PromptInstance;
  /** An embedding application's persona, in place of ours. */
  personaExtra?: string;
  memory?: Omit<MemoryProvider, 'tool'>;
  /** The index of the knowledge bases. */
  knowledge?: string;
  skills?: readonly SkillRecord[];
  skillsOmitted?: number;
  skillsEvolve?: string;
  apps?: readonly SkillRecord[];
  plugins?: readonly PromptPlugin[];
  summary?: string;
  plan?: PlanStep[] | null;
  agentsMd?: Pick<AgentsMd, 'text' | 'globalText' | 'truncated'> | null;
  /** Instruction files that are left out until the user has seen them. */
  withheld?: readonly string[];
  subagentBrief?: SubagentBrief | null;
  subagentCapable?: boolean;
  clarifyEnabled?: boolean;
  /** Read from the process when absent. */
  terminal?: TerminalFacts;
  version?: string;
}
