import { useEffect, useRef, useState } from 'react';
import { Animated, Easing, Text } from 'react-native';
import { makeStyles, Touchable, useShared } from '../../ui';

const HOLD_MS = 3000;
const EMPTY_MS = 150;

export interface HoldButtonProps {
  readonly label: string;
  readonly heldLabel: string;
  /** Called once the button has been held for three seconds. */
  readonly onHeld: () => void;
}

/** A button that nobody presses by accident: it fills while it is held, and empties when it is let go too early. */
export function HoldButton({ label, heldLabel, onHeld }: HoldButtonProps) {
  const shared = useShared();
  const styles = useStyles();
  const [fill] = useState(() => new Animated.Value(0));
  const [holding, setHolding] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  function run(toValue: number, duration: number) {
    Animated.timing(fill, { toValue, duration, easing: Easing.linear, useNativeDriver: false }).start();
  }

  function begin() {
    clearTimeout(timer.current);
    setHolding(true);
    run(1, HOLD_MS);
    timer.current = setTimeout(() => {
      end();
      onHeld();
    }, HOLD_MS);
  }

  function end() {
    clearTimeout(timer.current);
    setHolding(false);
    run(0, EMPTY_MS);
  }

  return (
    <Touchable
      role="button"
      scaleTo={1}
      // A finger rarely stays still for three seconds.
      pressRetentionOffset={40}
      onPressIn={begin}
      onPressOut={end}
      style={[shared.wideButton, styles.button]}
    >
      <Animated.View
        style={[styles.fill, { width: fill.interpolate({ inputRange: [0, 1], outputRange: ['0%', '100%'] }) }]}
      />
      <Text style={[shared.wideButtonText, styles.label]}>{holding ? heldLabel : label}</Text>
    </Touchable>
  );
}

const useStyles = makeStyles(({ stateColors }) => ({
  button: { height: 52, overflow: 'hidden', borderColor: stateColors.failed },
  fill: { position: 'absolute', left: 0, top: 0, bottom: 0, backgroundColor: stateColors.failedSubtle },
  label: { color: stateColors.failed },
}));
