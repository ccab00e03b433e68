import { useEffect } from 'react';
import { AppRegistry } from 'react-native';
import { backgroundLink } from '../engine/background/background-link';
import { EngineTurn } from '../engine/engine-turn';
import { I18nProvider } from '../foundation/locale/i18n-provider';
import { ThemeProvider } from '../ui/theme-provider';
import { CrashBoundary } from './crash-boundary';

// The names by which a phone's service asks for them.
const ENGINE_HOST_COMPONENT = 'aprs-engine';
const TIMERS_TASK = 'aprs-engine-timers';

const TIMERS_HOLDER = 'engine-host';
const LONGEST_HOLD_MS = 60_000;

/** Lets the phone's service run the station when no window is there. */
export function registerEngineHost(): void {
  AppRegistry.registerComponent(ENGINE_HOST_COMPONENT, () => EngineHostRoot);
  // For as long as a task runs, the script's timers do. The service ends it when it needs them no more.
  AppRegistry.registerHeadlessTask(TIMERS_TASK, () => () => new Promise(() => {}));
  backgroundLink.setEngineHostAvailable(true);
}

export function EngineHostRoot() {
  return (
    <ThemeProvider>
      <I18nProvider>
        <CrashBoundary area="engine-host">
          <EngineTurn owner="host">
            <WindowlessStation />
          </EngineTurn>
        </CrashBoundary>
      </I18nProvider>
    </ThemeProvider>
  );
}

function WindowlessStation(): null {
  useEffect(runStation, []);
  return null;
}

/** Runs a station until the answered function is called. The script's timers are held until it is up. */
function runStation(): () => void {
  console.log('[engine-host] starting the engine without a window');
  backgroundLink.holdEngineTimers(true, TIMERS_HOLDER);
  const timer = setTimeout(letTimersGo, LONGEST_HOLD_MS);
  const gone = new AbortController();
  const starting = import('../engine/station').then(({ startStation }) =>
    // By now a window may have one.
    gone.signal.aborted ? null : startStation({ machine: null, windowless: true }),
  );
  void starting.then((station) => {
    const state = station?.servicesFor(gone.signal).engine.state;
    const end = state?.subscribe(() => {
      if (!state.get().ready) return;
      end?.();
      clearTimeout(timer);
      letTimersGo();
      console.log('[engine-host] engine running without a window');
    });
  });
  return () => {
    gone.abort();
    clearTimeout(timer);
    letTimersGo();
    void starting.then((station) => station?.stop());
  };
}

function letTimersGo(): void {
  backgroundLink.holdEngineTimers(false, TIMERS_HOLDER);
}
