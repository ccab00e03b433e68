import { usePathname } from 'expo-router';
import { type ReactNode, useContext, useMemo, useState } from 'react';
import { useWindowDimensions, View } from 'react-native';
import { useSnapshot } from '../../seam/use-snapshot';
import { type Frame, FrameContext } from '../../ui/navigation/frame';
import { paneSection } from '../../ui/navigation/sections';
import { useSidebarNav, useTextScale } from '../../ui/screen-hooks';
import { makeStyles } from '../../ui/theme';
import { LIST_PANES } from '../list-panes';
import { EmergencyBanner } from '../navigation/emergency-banner';
import { NavSidebar } from '../navigation/sidebar';
import { AppWidth } from './app-width';
import { sidebarCollapsed } from './kept-layout';
import { ListPane, useListPaneWidth } from './list-pane';

const SIDEBAR_WIDTH = 224;
/** Where letters are enlarged, it grows as far as the names in it need. */
const WIDEST_SIDEBAR = 280;
const COLLAPSED_SIDEBAR = 68;
/** Below this, a whole sidebar would leave too little to the list and the page beside it. */
const WHOLE_SIDEBAR_FROM = 1024;

/** The window around the screens: in a wide one, the navigation and the section's list stand beside them. */
export function WindowFrame({ children }: { readonly children: ReactNode }) {
  const styles = useStyles();
  const { width } = useWindowDimensions();
  const path = usePathname();
  // The introduction comes before there is anywhere to go.
  const split = useSidebarNav() && !path.startsWith('/onboarding');
  const mayExpand = width >= WHOLE_SIDEBAR_FROM;
  const collapsed = useSnapshot(sidebarCollapsed) || !mayExpand;
  const wholeSidebar = Math.min(WIDEST_SIDEBAR, SIDEBAR_WIDTH * useTextScale());
  const sidebar = split ? (collapsed ? COLLAPSED_SIDEBAR : wholeSidebar) : 0;
  const room = width - sidebar;

  const [current, setCurrent] = useState(() => paneSection(path));
  const next = paneSection(path, current);
  if (next !== current) setCurrent(next);
  const section = split && next && LIST_PANES[next] ? next : null;
  const List = section && LIST_PANES[section];
  const listWidth = useListPaneWidth(section, room);

  const alone = useContext(FrameContext);
  const frame = useMemo<Frame>(() => ({ ...alone, split, section }), [alone, split, section]);
  return (
    <FrameContext value={frame}>
      {split && <EmergencyBanner />}
      <View style={styles.row}>
        {split && <NavSidebar width={sidebar} collapsed={collapsed} mayExpand={mayExpand} />}
        {section && List && (
          <ListPane key={section} section={section} width={listWidth} room={room}>
            <List />
          </ListPane>
        )}
        <AppWidth key="screens" frame={frame} width={room - listWidth}>
          {children}
        </AppWidth>
      </View>
    </FrameContext>
  );
}

const useStyles = makeStyles(() => ({
  row: { flex: 1, flexDirection: 'row' },
}));
