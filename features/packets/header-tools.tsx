import { View } from 'react-native';
import { ConnectionStatus } from '../radio/connection-status';
import { FilterBar } from './filter-bar';

/** What the headers of the map, the stations and the packets end with. */
export function HeaderTools() {
  return (
    <View style={styles.tools}>
      <FilterBar />
      <ConnectionStatus />
    </View>
  );
}

const styles = { tools: { flexDirection: 'row', alignItems: 'flex-start', gap: 8 } } as const;
