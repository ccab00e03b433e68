import { useEffect, useRef, useState } from 'react';
import { Animated, Easing, Text } from 'react-native';
import { makeStyles, Touchable, useShared } from '../../ui';

const HOLD_MS = 3000;
const EMPTY_MS = 150;
/** A page may still be told of a click after the finger has gone. */
const CLICK_FOLLOWS_MS = 300;

interface HoldButtonProps {
  readonly label: string;
  readonly holdingLabel: string;
  readonly armedLabel: string;
  readonly armed: boolean;
  /** Called once the button has been held for three seconds. */
  readonly onArm: () => void;
  /** The finger that held it has gone: whatever is pressed from now on is meant. */
  readonly onLetGo: () => void;
  readonly onCancel: () => void;
}

/**
 * A button that nobody presses by accident: it fills while it is held, and empties when it is let go too early. It stays
 * the same button once it is armed, so that the end of the long press falls on it and on nothing that has appeared.
 */
export function HoldButton(props: HoldButtonProps) {
  const { label, holdingLabel, armedLabel, armed, onArm, onLetGo, onCancel } = props;
  const shared = useShared();
  const styles = useStyles();
  const [fill] = useState(() => new Animated.Value(0));
  const [holding, setHolding] = useState(false);
  const isArmingPress = useRef(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  function wait(ms: number, then: () => void) {
    clearTimeout(timer.current);
    timer.current = setTimeout(then, ms);
  }

  function fillTo(toValue: number, duration: number) {
    Animated.timing(fill, { toValue, duration, easing: Easing.linear, useNativeDriver: false }).start();
  }

  function beginHold() {
    if (armed) return;
    isArmingPress.current = false;
    setHolding(true);
    fillTo(1, HOLD_MS);
    wait(HOLD_MS, () => {
      isArmingPress.current = true;
      empty();
      onArm();
    });
  }

  function pressOut() {
    if (holding) {
      clearTimeout(timer.current);
      empty();
    }
    if (!isArmingPress.current) return;
    wait(CLICK_FOLLOWS_MS, () => {
      isArmingPress.current = false;
      onLetGo();
    });
  }

  function assistedPress() {
    if (armed) return onCancel();
    // Whoever can't hold a button has had it read out what it does.
    onArm();
    onLetGo();
  }

  function empty() {
    setHolding(false);
    fillTo(0, EMPTY_MS);
  }

  return (
    <Touchable
      role="button"
      scaleTo={1}
      // A finger rarely stays still for three seconds.
      pressRetentionOffset={40}
      onPressIn={beginHold}
      onPressOut={pressOut}
      onPress={() => armed && !isArmingPress.current && onCancel()}
      onAssistedPress={assistedPress}
      style={[shared.wideButton, styles.button, !armed && styles.alarm]}
    >
      <Animated.View
        style={[styles.fill, { width: fill.interpolate({ inputRange: [0, 1], outputRange: ['0%', '100%'] }) }]}
      />
      <Text style={[shared.wideButtonText, !armed && styles.alarmText]}>
        {armed ? armedLabel : holding ? holdingLabel : label}
      </Text>
    </Touchable>
  );
}

const useStyles = makeStyles(({ stateColors }) => ({
  button: { minHeight: 52, overflow: 'hidden' },
  alarm: { borderColor: stateColors.failed },
  alarmText: { color: stateColors.failed },
  fill: { position: 'absolute', left: 0, top: 0, bottom: 0, backgroundColor: stateColors.failedSubtle },
}));
