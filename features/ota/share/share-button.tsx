/*
 * Puts a card's preview, a share button and the sheet for choosing a design on the screen. Preview
 * and button both open the sheet; sharing starts from there and takes its picture from a full-size
 * card kept out of sight, not from the preview. The chosen design lives in the engine's config, so
 * it carries over to other cards.
 */
import { useRef, useState } from 'react';
import { Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { timeOfDay } from '../../../foundation/time/timing';
import { drawnPictures } from '../../../native/drawn-picture';
import { makeStyles, ProblemText, radius, Touchable, useOneAction } from '../../../ui';
import { OtaOutlineButton } from '../kit';
import { useOtaStyles } from '../use-ota-styles';
import { designById } from './card-style';
import { OtaCardHost, OtaCardPreview } from './share-card';
import { type OtaCardContent, otaCardFileName } from './share-cards';
import { shareOtaCard } from './share-ota-card';
import { OtaShareSheet } from './share-sheet';
import { useOtaCardStyle } from './use-ota-card-style';

interface OtaShareButtonProps {
  readonly card: OtaCardContent;
  /** Says what the picture is good for. */
  readonly note: string;
}

/** Shows what an op looks like as a picture, and shares that. */
export function OtaShareButton(props: OtaShareButtonProps) {
  // The check sits in a wrapper of its own so that the hooks in Share run unconditionally once it
  // is mounted.
  return drawnPictures.canDraw() ? <Share {...props} /> : null;
}

function Share({ card, note }: OtaShareButtonProps) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  const style = useOtaCardStyle();
  const [chosen, choose] = useChosenDesign(style.designs.map(({ id }) => id));
  // Holds what is running; busy changes the button's label and is passed on to the sheet.
  const { busy, run } = useOneAction<'share'>();
  const [problem, setProblem] = useState<string | null>(null);
  const [isOpen, setOpen] = useState(false);
  // Width inside the frame: a layout of 342 less a border of 1 on either side gives 340. It is 0
  // until the first layout, and the preview waits for it because its scale is worked out from it.
  const [width, setWidth] = useState(0);
  // Points at the card inside OtaCardHost, which is mounted all the time, so the picture doesn't
  // depend on the sheet or the preview.
  const picture = useRef<View>(null);
  const design = designById(style, chosen);
  const label = t(busy ? 'ota.share.working' : 'ota.share.button');

  // Clears the last problem first, so an old message doesn't stand beside a new attempt. The sheet
  // closes whether or not sharing worked, since the problem is shown below the button, outside the
  // sheet.
  async function share() {
    setProblem(null);
    const { error } = await shareOtaCard(picture, otaCardFileName(card, timeOfDay()), t('ota.share.dialogTitle'));
    setOpen(false);
    setProblem(error);
  }

  return (
    <View style={styles.share}>
      <OtaCardHost ref={picture} card={card} design={design} style={style} />
      <View style={styles.frame} onLayout={({ nativeEvent }) => setWidth(Math.round(nativeEvent.layout.width) - 2)}>
        {width > 0 && (
          <Touchable role="button" aria-label={t('ota.share.button')} scaleTo={1} onPress={() => setOpen(true)}>
            <OtaCardPreview card={card} design={design} style={style} width={width} />
          </Touchable>
        )}
      </View>
      <OtaOutlineButton label={label} onPress={() => setOpen(true)} />
      <Text style={ota.meta}>{note}</Text>
      <ProblemText text={problem && t('ota.share.failed', { reason: problem })} style={ota.problem} />
      <OtaShareSheet
        visible={isOpen}
        card={card}
        style={style}
        selected={design}
        onSelect={({ id }) => choose(id)}
        onShare={() => detached('ota.shareCard', run('share', share))}
        onClose={() => setOpen(false)}
        busy={busy !== null}
      />
    </View>
  );
}

/** The design that was chosen last, or any of them for somebody who hasn't chosen yet. */
function useChosenDesign(ids: readonly string[]): readonly [string | null, (id: string) => void] {
  // Read from the engine, so a choice made through choose comes back here as the new value.
  const stored = useEngineValue(({ config }) => config.otaCardDesign);
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  // Drawn once per mount by the lazy initializer; drawn on each render, the design would keep
  // changing under the user. With the eight default designs, a random 0.4 gives floor(3.2) = 3,
  // which is 'park'. An empty list gives null, which designById turns into its first design.
  const [any] = useState(() => ids[Math.floor(Math.random() * ids.length)] ?? null);
  const choose = (id: string) => detached('ota.cardDesign', updateConfig({ otaCardDesign: id }));
  // The random pick is not stored; only a choice by the user goes to the config.
  return [stored || any, choose];
}

const useStyles = makeStyles(({ colors }) => ({
  share: { gap: 10 },
  frame: { borderRadius: radius.chip, borderWidth: 1, borderColor: colors.divider, overflow: 'hidden' },
}));
