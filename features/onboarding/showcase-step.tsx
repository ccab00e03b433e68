/*
 * Shows the app's places as a sideways row of cards, with a title above and, where not all cards
 * fit, a line of dots below. The measured width goes through `cardRow`, whose result sets card
 * width, scroll distance per card and how many are in view. Scrolling and pressing a dot both end
 * in `current`, which picks the marked dot and the scenes that run. The list of cards is fixed
 * when the module loads, so styles and scroll arithmetic can share its length.
 */
import { type ComponentType, useRef, useState } from 'react';
import { ScrollView, Text, useWindowDimensions, View } from 'react-native';
import type { NavKey } from '../../config/nav-order';
import { useT } from '../../foundation/locale/i18n-provider';
import type { MessageKey } from '../../i18n/catalog';
import { cardSnap } from '../../native/card-snap';
import { makeStyles, radius, space, Touchable, useMotion, useTheme } from '../../ui';
import { ABSENT_PLACES } from '../../ui/navigation/absent-places';
import { CARD_GAP, cardRow, nearestCard, ROW_INSET, rowWidth } from './card-row';
import { MapStage } from './map-stage';
import type { StageProps } from './scene';
import { MessagesStage, NetsStage, ServicesStage } from './showcase-stages';
import { COLUMN, StepFrame, StepTitle } from './step-kit';

interface ShowcaseCard {
  readonly place: NavKey;
  /**
   * Also read out as the label of the card's dot, which shows no text.
   */
  readonly title: MessageKey;
  readonly what: MessageKey;
  /**
   * A component, not a finished element, so that `Card` can tell it whether to run.
   */
  readonly stage: ComponentType<StageProps>;
}

/**
 * Cards and dots appear in this order. `place` is the React key in both rows and has to be unique.
 */
const ALL_CARDS: readonly ShowcaseCard[] = [
  { place: 'map', title: 'onboarding.showcase.map', what: 'onboarding.showcase.mapWhat', stage: MapStage },
  {
    place: 'messages',
    title: 'onboarding.showcase.messages',
    what: 'onboarding.showcase.messagesWhat',
    stage: MessagesStage,
  },
  {
    place: 'services',
    title: 'onboarding.showcase.services',
    what: 'onboarding.showcase.servicesWhat',
    stage: ServicesStage,
  },
  { place: 'nets', title: 'onboarding.showcase.nets', what: 'onboarding.showcase.netsWhat', stage: NetsStage },
];
/** Nobody is promised what this build doesn't have. */
const CARDS = ALL_CARDS.filter(({ place }) => !ABSENT_PLACES.has(place));

/** What the app can do, each with a short scene. All that is said and heard in them is made up. */
export function ShowcaseStep() {
  const styles = useStyles();
  const t = useT();
  const motion = useMotion();
  const window = useWindowDimensions();
  const scroll = useRef<ScrollView>(null);
  // Null until the first layout; until then the window's width stands in, so cards have a width
  // from the first render.
  const [measured, setMeasured] = useState<number | null>(null);
  // The leftmost card that counts as in view. With `current` 1 and two cards in view, the scenes
  // of cards 1 and 2 run and the others rest.
  const [current, setCurrent] = useState(0);
  const row = cardRow(measured ?? window.width);

  // Marks the dot at once, without waiting for a scroll event. During an animated scroll
  // `onScroll` goes on setting `current` to the nearest card on the way. Without motion the row
  // jumps.
  function show(index: number) {
    scroll.current?.scrollTo({ x: index * row.step, animated: motion });
    setCurrent(index);
  }

  return (
    <StepFrame style={styles.page}>
      <StepTitle>{t('onboarding.showcase.title')}</StepTitle>
      <ScrollView
        ref={scroll}
        horizontal
        showsHorizontalScrollIndicator={false}
        scrollEventThrottle={32}
        onLayout={({ nativeEvent }) => setMeasured(nativeEvent.layout.width)}
        onScroll={({ nativeEvent }) => setCurrent(nearestCard(nativeEvent.contentOffset.x, row, CARDS.length))}
        {...cardSnap.props(CARDS.map((_, index) => index * row.step))}
        style={[styles.row, cardSnap.row(ROW_INSET)]}
        contentContainerStyle={styles.cards}
      >
        {CARDS.map((card, index) => (
          <Card
            key={card.place}
            card={card}
            width={row.cardWidth}
            running={motion && index >= current && index < current + row.inView}
          />
        ))}
      </ScrollView>
      {row.inView < CARDS.length && (
        <View style={styles.dots}>
          {CARDS.map(({ place, title }, index) => (
            <Touchable
              key={place}
              role="button"
              aria-label={t(title)}
              aria-selected={index === current}
              hitSlop={10}
              onPress={() => show(index)}
              style={[styles.dot, index === current && styles.dotHere]}
            />
          ))}
        </View>
      )}
    </StepFrame>
  );
}

interface CardProps extends StageProps {
  readonly card: ShowcaseCard;
  readonly width: number;
}

/**
 * `stage` is renamed because JSX takes a lower-case tag for a built-in element. The scene is
 * hidden from screen readers, which get the title and the text below it instead.
 */
function Card({ card: { title, what, stage: Stage }, width, running }: CardProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  return (
    <View style={[styles.card, cardSnap.card, { width }]}>
      <View style={styles.stage} aria-hidden importantForAccessibility="no-hide-descendants">
        <Stage running={running} />
      </View>
      <Text style={[type.bodyStrong, styles.title]}>{t(title)}</Text>
      <Text style={type.caption}>{t(what)}</Text>
    </View>
  );
}

/**
 * `page` may grow beyond `COLUMN` when the whole row is wider. That works because `StepFrame` puts
 * the style it is given after its own, so this `maxWidth` wins.
 */
const useStyles = makeStyles(({ colors, shadowSm }) => ({
  page: { maxWidth: Math.max(COLUMN, rowWidth(CARDS.length)) },
  // From edge to edge of the page, past its margins.
  row: { flexGrow: 0, marginHorizontal: -ROW_INSET },
  cards: { flexGrow: 1, justifyContent: 'center', gap: CARD_GAP, paddingHorizontal: ROW_INSET, paddingBottom: 3 },
  card: { padding: 12, borderRadius: radius.card, backgroundColor: colors.surfaceRaised, ...shadowSm },
  stage: { height: 236, borderRadius: radius.card - 4, overflow: 'hidden', backgroundColor: colors.bg },
  title: { marginTop: 12, marginBottom: 2 },
  dots: { flexDirection: 'row', justifyContent: 'center', gap: 8, marginTop: space[4] },
  dot: { width: 7, height: 7, borderRadius: 3.5, backgroundColor: colors.neutral400 },
  dotHere: { width: 18, backgroundColor: colors.brand500 },
}));
