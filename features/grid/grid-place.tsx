import { type StyleProp, Text, type TextStyle } from 'react-native';
import { parseGrid } from './maidenhead';
import { usePlaceName } from './place-name';

/** What people call the place of a grid square. */
export interface GridPlace {
  readonly name: string;
  /** Larger squares hold many towns. */
  readonly level: 'city' | 'region';
}

const NOWHERE = { latitude: null, longitude: null };

/** Null for no square, for one as large as a country, and while its name isn't known. */
export function useGridPlace(grid: string | null): GridPlace | null {
  const point = grid === null ? null : parseGrid(grid);
  const precision = point?.precision ?? 0;
  const regionOnly = precision === 4;
  const name = usePlaceName(point && precision >= 4 ? point : NOWHERE, { includeCountry: true, regionOnly });
  return name === null ? null : { name, level: regionOnly ? 'region' : 'city' };
}

interface GridPlaceLineProps {
  readonly grid: string | null;
  readonly style?: StyleProp<TextStyle>;
}

/** The same as one line of text; nothing without a name. */
export function GridPlaceLine({ grid, style }: GridPlaceLineProps) {
  const place = useGridPlace(grid);
  if (!place) return null;
  return (
    <Text numberOfLines={1} style={style}>
      {place.name}
    </Text>
  );
}
