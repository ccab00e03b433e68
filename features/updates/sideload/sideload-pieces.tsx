/*
 * Shows the progress of one release's download and the button that drives it, for each view that
 * offers the release. Both components read the state of the one updater in the sideload they are
 * given, so they agree with each other and go on correctly when another view takes over.
 */
import { Text, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { useSnapshot } from '../../../seam/use-snapshot';
import { Meter, useTheme, WideButton } from '../../../ui';
import { percentOf } from '../update-words';
import { apkBusy, apkProgress } from './apk-updater';
import type { SideloadRelease } from './release';
import type { Sideload } from './sideload';

interface ReleaseProps {
  readonly sideload: Sideload;
  readonly release: SideloadRelease;
}

/** How far the download is. Nothing before it begins. */
export function Status({ sideload, release }: ReleaseProps) {
  const { type } = useTheme();
  const t = useT();
  const state = useSnapshot(sideload.updater.state);
  // The announced size serves as the total while the download hasn't reported one: 250 bytes of an
  // announced 1000 give 0.25. Null means that there is no share to show, as while checking or
  // installing.
  const share = apkProgress(state, release.size);
  if (state.stage === 'idle') return null;
  // The stage and the failure's reason become part of the translation key, such as
  // `sideload.failed.damaged`. A new stage or reason therefore needs its own text.
  const line =
    state.stage === 'failed'
      ? t(`sideload.failed.${state.reason}`)
      : share !== null
        ? t('sideload.downloadingPercent', { percent: percentOf(share) })
        : t(`sideload.${state.stage}`);
  return (
    <View style={GAP}>
      <Text aria-live="polite" style={type.secondary}>
        {line}
      </Text>
      {share !== null && <Meter role="progressbar" percent={percentOf(share)} />}
    </View>
  );
}

/**
 * Read only when Status renders, by which time the module has been evaluated, so it may stand
 * below its use.
 */
const GAP = { gap: 8 } as const;

/** Downloads the release, and then hands it to Android's installer. */
export function UpdateButton({ sideload, release }: ReleaseProps) {
  const t = useT();
  const { updater } = sideload;
  const state = useSnapshot(updater.state);
  // One call serves each stage: run downloads, checks and installs, or goes straight to the
  // installer when the state is ready. Its promise can be dropped because failures end up in the
  // state, where Status shows them.
  return (
    <WideButton
      label={t(state.stage === 'ready' ? 'sideload.install' : 'sideload.update')}
      tone="main"
      busy={apkBusy(state)}
      onPress={() => void updater.run(release)}
    />
  );
}
