import { createContext, type ReactNode, use } from 'react';
import { View } from 'react-native';
import { LongList as PlainList } from '../native/long-list';
import type { LongListProps } from '../native/long-list/api';
import { useWindowHeight } from '../native/window-height';
import { useTheme } from './theme';

const LOW_HEIGHT = 300;

/**
 * As on a page that is enlarged to 400 %: what stands above a list would leave no room for a row, and scrolls with it.
 * A keyboard that opens changes nothing: a field that moved then would close it again.
 */
export function useLowWindow(): boolean {
  return useWindowHeight() < LOW_HEIGHT;
}

const HeadContext = createContext<ReactNode>(null);

interface UnderHeadProps {
  readonly head: ReactNode;
  /** Holds one `LongList`. */
  readonly children: ReactNode;
}

/** A list below its title and tools. In a very low window they scroll away with its rows. */
export function UnderHead({ head, children }: UnderHeadProps) {
  const scrolls = useLowWindow();
  return (
    <>
      {!scrolls && head}
      <HeadContext value={scrolls ? head : null}>{children}</HeadContext>
    </>
  );
}

export function LongList<Item>({ header, ...props }: LongListProps<Item>) {
  const head = use(HeadContext);
  const { bg } = useTheme().colors;
  return (
    <PlainList
      {...props}
      header={
        <>
          {head && <View style={{ backgroundColor: bg }}>{head}</View>}
          {header}
        </>
      }
    />
  );
}
