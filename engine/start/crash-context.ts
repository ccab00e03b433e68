import type { Holdings } from '../holdings';

/** Lets crash reports tell how the station was doing, and who sent them. Both are asked for when there is a crash. */
export function introduceToCrashReports(engine: Holdings): void {
  const { reports } = engine.features;
  reports.setCrashAuthHeaders(() => engine.installIdentity?.authHeaders() ?? {});
  reports.setCrashContextProvider(() => {
    const { config, threads, soFar } = engine;
    return {
      callsignSet: String(config.callsign.trim() !== ''),
      transports: listed((soFar.hub?.list() ?? []).map(({ id, state }) => `${id}:${state}`)),
      channels: listed(config.channels.filter(({ enabled }) => enabled).map(({ type }) => type)),
      backgroundRunning: String(config.backgroundRunning),
      threads: String(threads.get().threads.length),
      storeOpen: String(soFar.store !== undefined),
    };
  });
}

function listed(texts: readonly string[]): string {
  return texts.join(',') || 'none';
}
