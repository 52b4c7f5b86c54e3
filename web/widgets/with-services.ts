import type { Component } from 'vue';
import { asRecord } from '../../src/common/json.ts';

/** The component under a name of its own, with `services` as the default of its prop of that name. */
export function withServices(component: Component, name: string, services: object): Component {
  const definition = asRecord(component);
  const props = { ...asRecord(definition.props), services: { default: () => services } };
  return { ...definition, name, props };
}
