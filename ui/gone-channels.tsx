import { Text } from 'react-native';
import { useEngineValue } from '../engine/use-engine';
import { useT } from '../foundation/locale/i18n-provider';
import { namesOnlyGone } from '../links/channels/channel-ids';
import { useShared } from './settings/shared';

/** Says why nothing goes out by a setting whose channels have all been removed: none of its chips is chosen then. */
export function GoneChannels({ named }: { readonly named: readonly string[] }) {
  const shared = useShared();
  const t = useT();
  const areGone = useEngineValue(({ config }) => namesOnlyGone(named, config.channels));
  return areGone && <Text style={shared.errorText}>{t('channel.goneOnly')}</Text>;
}
