import { Text } from 'react-native';
import { formatAddressee } from '../../../core';
import { GROUP_SERVER } from '../../../messaging/groups/group-names';
import { useTheme } from '../../../ui';

/** A message to the group server as it goes on the air. */
export function WireLine({ text, lines = 1 }: { readonly text: string; readonly lines?: number }) {
  const { type } = useTheme();
  return (
    <Text numberOfLines={lines} style={type.data}>
      {`:${formatAddressee(GROUP_SERVER)}:${text}`}
    </Text>
  );
}
