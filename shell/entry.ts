import './start';
import { registerCarTimers } from '../features/car/car-timers';
import { registerEngineHost } from './engine-host';

registerEngineHost();
registerCarTimers();
