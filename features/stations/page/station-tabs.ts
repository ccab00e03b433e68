/** The tabs of a station's page, in their order. */
export type StationTab = 'overview' | 'track' | 'weather' | 'telemetry' | 'messages' | 'raw';

interface TabFacts {
  readonly hasTrack: boolean;
  readonly isWeather: boolean;
  readonly isTelemetry: boolean;
  readonly hasMessages: boolean;
}

export const NO_TAB_FACTS: TabFacts = { hasTrack: false, isWeather: false, isTelemetry: false, hasMessages: false };

export function stationTabs({ hasTrack, isWeather, isTelemetry, hasMessages }: TabFacts): readonly StationTab[] {
  const tabs: readonly (StationTab | false)[] = [
    'overview',
    hasTrack && 'track',
    isWeather && 'weather',
    isTelemetry && 'telemetry',
    hasMessages && 'messages',
    'raw',
  ];
  return tabs.filter((tab) => tab !== false);
}

/** A tab that was chosen keeps being chosen while it doesn't apply, so that it comes back by itself. */
export function visibleTab(chosen: StationTab, tabs: readonly StationTab[]): StationTab {
  return tabs.includes(chosen) ? chosen : 'overview';
}
