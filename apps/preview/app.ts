/*
 * Makes the preview window, with its inlined styles, an app module.
 */
import { appModule } from '../../web/app-kit/app-module.ts';
import PreviewWindow from './PreviewWindow.vue';
import styles from './styles/index.css?inline';

export default appModule(PreviewWindow, styles);
