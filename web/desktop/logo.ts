/** Relative to the page's base address. */
export const OSTREL_LOGO = 'img/ostrel-logo.svg';
