import { useMemo } from 'react';
import { useEngineValue } from '../../engine/use-engine';
import { useT } from '../../foundation/locale/i18n-provider';
import { type LanguageCode, serviceText } from '../../foundation/locale/language';
import type { ServiceManifest } from './manifest';
import { ServiceDirectory } from './service-directory';
import { reworded } from './service-words';

/** The directory for screens: it speaks the user's language. The engine's own is as the descriptions were written. */
export function useServices(): Pick<ServiceDirectory, 'all' | 'get' | 'search'> {
  const services = useEngineValue(({ registry }) => registry.all);
  const { language } = useT();
  return useMemo(
    () => new ServiceDirectory(services.map((service) => inLanguage(service, language))),
    [services, language],
  );
}

/** One of them, for screens that need no other: to put all into words takes a while on a phone. */
export function useService(id: string): ServiceManifest | null {
  const service = useEngineValue(({ registry }) => registry.get(id));
  const { language } = useT();
  return useMemo(() => service && inLanguage(service, language), [service, language]);
}

function inLanguage(service: ServiceManifest, language: LanguageCode): ServiceManifest {
  return reworded(service, (text) => serviceText(language, text));
}
