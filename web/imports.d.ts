/**
 * Types imports that carry a loader suffix as plain strings, and stylesheets as empty modules.
 */
declare module '*?inline' {
  const styles: string;
  export default styles;
}

declare module '*?raw' {
  const text: string;
  export default text;
}

declare module '*?url' {
  const url: string;
  export default url;
}

declare module '*.css' {}
