import './start';
import { registerCarTimers } from '../features/car/car-timers';
import { registerPushTask } from '../features/cloud/push-task';
import { speakLastLanguage } from '../foundation/last-language';
import { registerEngineHost } from './engine-host';

void speakLastLanguage();
registerEngineHost();
registerCarTimers();
registerPushTask();
