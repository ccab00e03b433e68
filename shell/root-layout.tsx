import { Archivo_400Regular } from '@expo-google-fonts/archivo/400Regular';
import { Archivo_600SemiBold } from '@expo-google-fonts/archivo/600SemiBold';
import { Archivo_800ExtraBold } from '@expo-google-fonts/archivo/800ExtraBold';
import { IBMPlexMono_400Regular } from '@expo-google-fonts/ibm-plex-mono/400Regular';
import { IBMPlexMono_600SemiBold } from '@expo-google-fonts/ibm-plex-mono/600SemiBold';
import { useFonts } from 'expo-font';
import { type ReactNode, Suspense, use } from 'react';
import { View } from 'react-native';
import { StationContext } from '../engine/use-station';
import { I18nProvider } from '../foundation/i18n-provider';
import { makeStyles } from '../ui/theme';
import { ThemeProvider } from '../ui/theme-provider';
import { WindowFrame } from './frame/window-frame';
import { reachStation } from './reach-station';
import { ScreenStack } from './screen-stack';
import { EngineOfStation } from './station-engine';
import { StationAwaited, StationLost } from './station-lost';

const FACES = {
  Archivo_400Regular,
  Archivo_600SemiBold,
  Archivo_800ExtraBold,
  IBMPlexMono_400Regular,
  IBMPlexMono_600SemiBold,
};

export function RootLayout() {
  useFonts(FACES);
  return (
    <ThemeProvider>
      <I18nProvider>
        <Background>
          <Suspense fallback={<StationAwaited />}>
            <OfStation>
              <WindowFrame>
                <ScreenStack />
              </WindowFrame>
            </OfStation>
          </Suspense>
        </Background>
      </I18nProvider>
    </ThemeProvider>
  );
}

/** Draws nothing until the station is there, so that no screen has to do without it. */
function OfStation({ children }: { readonly children: ReactNode }) {
  const { services, link } = use(reachStation());
  return (
    <StationContext value={services}>
      <StationLost link={link} />
      <EngineOfStation services={services}>{children}</EngineOfStation>
    </StationContext>
  );
}

function Background({ children }: { readonly children: ReactNode }) {
  const styles = useStyles();
  return <View style={styles.background}>{children}</View>;
}

const useStyles = makeStyles(({ colors }) => ({
  background: { flex: 1, backgroundColor: colors.bg },
}));
