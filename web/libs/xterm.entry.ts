// The terminal emulator carries its CSS as text, because it is drawn inside shadow trees.
export { FitAddon } from '@xterm/addon-fit';
export { Terminal } from '@xterm/xterm';
export { default as css } from '@xterm/xterm/css/xterm.css?raw';
