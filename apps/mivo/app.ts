/*
 * Exports the Mivo window, with its styles as inline text, as an app module.
 */
import { appModule } from '../../web/app-kit/app-module.ts';
import MivoWindow from './MivoWindow.vue';
import styles from './styles/index.css?inline';

export default appModule(MivoWindow, styles);
