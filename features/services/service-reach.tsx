import { Text, View } from 'react-native';
import { useEngineValue, useLinkStatusValue } from '../../engine/use-engine';
import { useT } from '../../foundation/locale/i18n-provider';
import { onComputer, useShared, useTheme } from '../../ui';

export type ServiceReach = 'connected' | 'offline';

export function useServiceReach(): ServiceReach {
  return useLinkStatusValue(({ transports }) =>
    transports.some(({ state }) => state === 'connected') ? 'connected' : 'offline',
  );
}

/** Warns that a command would go nowhere. */
export function ServiceReachNote({ serviceName }: { readonly serviceName: string }) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const reach = useServiceReach();
  // Another of the user's devices is on the air as the station, and sends what this one can't.
  const isLeftToHolder = useEngineValue((engine) => engine.leaseHolder !== null);
  if (reach === 'connected' || isLeftToHolder) return null;
  return (
    <View role="alert" style={[shared.errorBlock, { marginHorizontal: 0 }]}>
      <Text style={type.bodyStrong}>{t('serviceReach.title')}</Text>
      <Text style={type.secondary}>
        {t(onComputer() ? 'serviceReach.detail.computer' : 'serviceReach.detail', { serviceName })}
      </Text>
    </View>
  );
}
