import { compareText } from '../../common/order.ts';
import type { ToolParameters } from './parameters.ts';
import type { Tool } from './tool.ts';

/** What a model is told about a tool. */
export type ToolSchema = Pick<Tool, 'name' | 'description' | 'parameters'>;

/** Where a parameter's name says it all, its description is empty, and the model is spared it. */
const told = new WeakMap<ToolParameters, ToolParameters>();

function toldParameters(parameters: ToolParameters): ToolParameters {
  const known = told.get(parameters);
  if (known) return known;
  const isEmpty = (name: string, value: unknown) => name === 'description' && value === '';
  const lean = JSON.stringify(parameters, (name, value: unknown) => (isEmpty(name, value) ? undefined : value));
  const result = JSON.parse(lean) as ToolParameters;
  told.set(parameters, result);
  return result;
}

/** Tools by name. Whoever registers last answers to a name, which is how hosts override built-in tools. */
export class ToolRegistry {
  readonly tools = new Map<string, Tool>();

  register(tool: Tool): this {
    this.tools.set(tool.name, tool);
    return this;
  }

  registerAll(list: Iterable<Tool>): this {
    for (const tool of list) this.register(tool);
    return this;
  }

  get(name: string): Tool | undefined {
    return this.tools.get(name);
  }

  has(name: string): boolean {
    return this.tools.has(name);
  }

  /** Sorted by name, so that the request prefix a provider caches does not depend on the order of registration. */
  schemas(): ToolSchema[] {
    return [...this.tools.values()]
      .map(({ name, description, parameters }) => ({ name, description, parameters: toldParameters(parameters) }))
      .sort((a, b) => compareText(a.name, b.name));
  }
}
