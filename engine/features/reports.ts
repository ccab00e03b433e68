import type { AppConfig } from '../../config/app-config';
import type { AuthHeaders } from './cloud';

type Fields = Readonly<Record<string, unknown>>;

/** What the makers learn about the use of the station, as far as the operator lets them. None of it ever fails. */
export interface ReportsFeature {
  setAnalyticsConsent(consent: AppConfig['analyticsConsent']): void;
  trackEvent(category: string, action: string, name?: string, value?: number): void;
  trackAppOpen(kind: 'radio' | 'internet' | 'unconfigured'): void;
  trackFailure(action: string, name?: string): void;
  trackMissedMessagesFiled(count: number): void;
  trackHistoryFiled(count: number): void;
  trackRadio(type: string, model: string, action: string): void;
  trackService(service: string, action: string): void;
  trackSettingChanged(setting: string, value?: string): void;

  setExperimentConsent(consent: AppConfig['analyticsConsent']): void;
  hydrateExperiments(): void;
  primeExperimentControl(): void;
  applyExperimentStates(states: unknown): void;
  forgetExperiments(): void;
  experimentFields(config: AppConfig): Fields;
  engagementTick(onboardingCompleted: boolean): void;

  /** The chosen settings, when they have changed since they were last delivered. */
  configFields(config: AppConfig): Fields;
  confirmConfigSent(): void;
  forgetConfigSnapshot(): void;

  /** What the user wrote to the makers. */
  submitFeedback(
    draft: unknown,
    by: { readonly headers: AuthHeaders; readonly clientId: string },
  ): Promise<{ readonly ok: boolean }>;

  applyCrashConsent(on: boolean): void;
  setCrashAuthHeaders(headers: () => AuthHeaders): void;
  setCrashContextProvider(context: () => Readonly<Record<string, string>>): void;
  captureCrash(error: unknown, kind: 'nonfatal', context: { readonly where: string }): void;
  noteProcessLoad(load: {
    readonly stations: number | null;
    readonly objects: number | null;
    readonly radioConnected: boolean | null;
  }): void;
}
