import { useState } from 'react';
import type { AppConfig } from '../../../config/app-config';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import type { CoverageFocus } from '../canvas/map-content';

export interface StationCoverage {
  readonly focus: CoverageFocus | null;
  readonly setFocus: (focus: CoverageFocus | null) => void;
  /** What pressing a station's button does: to show its coverage, that of the layer's own choice again, or none. */
  readonly actionFor: (callsign: string) => 'show' | AppConfig['mapCoverageScope'] | 'hide';
  readonly press: (callsign: string) => void;
}

/** The digipeater whose coverage the map shows. A layer that was switched on for it goes with it. */
export function useCoverageFocus(isOn: boolean): StationCoverage {
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  const scope = useEngineValue(({ config }) => config.mapCoverageScope);
  const [state, setState] = useState<{ readonly focus: CoverageFocus | null; readonly broughtLayer: boolean }>(NONE);
  const { focus, broughtLayer } = state;

  const switchLayer = (coverage: boolean) =>
    updateConfig(({ mapLayers }) => ({ mapLayers: { ...mapLayers, coverage } }));

  function actionFor(callsign: string) {
    if (!isOn || focus?.digi !== callsign) return 'show';
    return broughtLayer ? 'hide' : scope;
  }

  async function hide() {
    // In this order, or everybody's coverage would show in between.
    await switchLayer(false);
    setState(NONE);
  }

  function press(callsign: string) {
    const action = actionFor(callsign);
    if (action === 'hide') detached('map.coverageFromStation', hide());
    else if (action !== 'show') setState(NONE);
    else {
      setState({ focus: { digi: callsign }, broughtLayer: !isOn || broughtLayer });
      if (!isOn) detached('map.coverageFromStation', switchLayer(true));
    }
  }

  return {
    focus,
    setFocus: (next) => setState((now) => ({ focus: next, broughtLayer: next !== null && now.broughtLayer })),
    actionFor,
    press,
  };
}

const NONE = { focus: null, broughtLayer: false };
