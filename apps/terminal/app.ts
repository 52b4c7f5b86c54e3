import { appModule } from '../../web/app-kit/app-module.ts';
import styles from './styles/index.css?inline';
import TerminalWindow from './TerminalWindow.vue';

export default appModule(TerminalWindow, styles);
