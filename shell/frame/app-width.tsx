/*
 * Divides the space right of the sidebar and list between the screen stack and an optional aside.
 * Screens reach it through the frame context: they hand in an aside with `offerAside` or ask for
 * the whole width with `wantFullWidth`. Offers are kept in an `Asides` store of this component,
 * whose latest entry decides the layout on the next render, while full-width wishes are component
 * state.
 */
import { type ReactNode, useCallback, useMemo, useState, useSyncExternalStore } from 'react';
import { View } from 'react-native';
import { Published } from '../../foundation/state/published';
import { type AsideOffer, type Frame, FrameContext } from '../../ui/navigation/frame';
import { makeStyles } from '../../ui/theme';
import { asideFillLayout, asideLayout, pageWidth } from './pane-widths';

interface AppWidthProps {
  readonly frame: Frame;
  /** What sidebar and list leave to the screens. */
  readonly width: number;
  /** The screen stack. */
  readonly children: ReactNode;
}

/** Keeps screens readable in a wide window, and draws beside them what they offer. */
export function AppWidth({ frame, width, children }: AppWidthProps) {
  const styles = useStyles();
  const [asides] = useState(() => new Asides());
  // Between changes `front` has to return the same object, or React would render again without
  // end; it does, as it hands out the stored offer itself.
  const offer = useSyncExternalStore(asides.subscribe, asides.front, asides.front);
  const [fullWidth, setFullWidth] = useState<ReadonlySet<string>>(new Set());
  // Builds a new set each time, because React compares state by identity. The updater form needs
  // no dependencies, so the function stays the same across renders.
  const wantFullWidth = useCallback((screen: string, wanted: boolean) => {
    setFullWidth((before) =>
      wanted ? new Set(before).add(screen) : new Set([...before].filter((id) => id !== screen)),
    );
  }, []);

  // Measured without regard to an offer, so screens can learn through `asideRoom` that an aside
  // would fit before they offer one.
  const room = frame.split ? asideLayout(width) : null;
  const layout = offer && room && (offer.fill ? asideFillLayout(width) : room);
  const asideRoom = room !== null;
  const asideShown = layout !== null;
  const around = useMemo<Frame>(
    () => ({ ...frame, asideRoom, asideShown, offerAside: asides.offer, wantFullWidth }),
    [frame, asideRoom, asideShown, asides, wantFullWidth],
  );
  // Without an aside, a single full-width wish from any screen lifts the limit. At a width of 1800
  // the page gets 1100, at 1700 the whole 1700.
  const column = layout?.column ?? (frame.split && fullWidth.size === 0 ? pageWidth(width) : width);

  return (
    <FrameContext value={around}>
      <View style={styles.content}>
        <View role="main" style={frame.split ? { width: column } : styles.whole}>
          {children}
        </View>
        {offer && layout && (
          <View key={offer.key} role="complementary" style={[styles.aside, { width: layout.aside }]}>
            {offer.draw()}
          </View>
        )}
      </View>
    </FrameContext>
  );
}

/** What the screens in front want beside themselves; the last one has its way. */
class Asides {
  private readonly offers = new Published<readonly (readonly [screen: string, offer: AsideOffer])[]>([]);

  readonly subscribe = this.offers.subscribe;

  readonly front = (): AsideOffer | null => this.offers.get().at(-1)?.[1] ?? null;

  /**
   * Removes the screen's earlier entry first, so each screen has one at most and a renewed offer
   * moves to the front. Null withdraws it, and the offer before it shows again.
   */
  readonly offer = (screen: string, offer: AsideOffer | null): void => {
    const others = this.offers.get().filter(([id]) => id !== screen);
    this.offers.set(offer ? [...others, [screen, offer]] : others);
  };
}

const useStyles = makeStyles(({ colors }) => ({
  content: { flex: 1, flexDirection: 'row', justifyContent: 'center' },
  whole: { flex: 1 },
  aside: { borderLeftWidth: 1, borderLeftColor: colors.dividerSoft },
}));
