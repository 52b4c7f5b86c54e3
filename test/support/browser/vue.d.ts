/** What the tests see of a component: nothing of its props. `vue-tsc` checks those. */
declare module '*.vue' {
  import type { Component } from 'vue';
  const component: Component;
  export default component;
}
