import { useMemo } from 'react';
import { useEngineValue } from '../../engine/use-engine';
import { useT } from '../../foundation/i18n-provider';
import { serviceText } from '../../foundation/language';
import type { ServiceManifest } from './manifest';
import { ServiceDirectory } from './service-directory';
import { reworded } from './service-words';

/** The directory for screens: it speaks the user's language. The engine's own is as the descriptions were written. */
export function useServices(): Pick<ServiceDirectory, 'all' | 'get' | 'search'> {
  const services = useEngineValue(({ registry }) => registry.all);
  const { language } = useT();
  return useMemo(() => {
    const inLanguage = services.map((service) => reworded(service, (text) => serviceText(language, text)));
    return new ServiceDirectory(inLanguage);
  }, [services, language]);
}

export function useService(id: string): ServiceManifest | null {
  return useServices().get(id);
}
