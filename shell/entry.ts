import './start';
import { registerEngineHost } from './engine-host';

registerEngineHost();
