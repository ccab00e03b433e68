import { useGlobalSearchParams, useLocalSearchParams, usePathname } from 'expo-router';
import { NothingSelected, routeParam, useRowOpener, useSplitLayout } from '../../ui';
import { type JumpRequest, PacketList } from './packet-list';

/** The tab with everything that the station heard and sent. */
export function PacketsTab() {
  const jump = useJumpRequest();
  return useSplitLayout() ? <NothingSelected section="packets" /> : <PacketList jump={jump} />;
}

/** The same over another screen that wants to show something in it. */
export function PacketLogStacked() {
  return <PacketList stacked jump={useJumpRequest()} />;
}

/** The same beside the open packet. */
export function PacketListPane() {
  const { id } = useGlobalSearchParams();
  const open = usePathname().startsWith('/packet/') ? routeParam(id) : '';
  return (
    <PacketList pane selectedPacket={/^\d+$/.test(open) ? Number(open) : null} openRow={useRowOpener('packets')} />
  );
}

function useJumpRequest(): JumpRequest {
  const { q, filter, filterAt, highlight, highlightAt } = useLocalSearchParams();
  return {
    q: routeParam(q),
    filter: routeParam(filter),
    filterAt: routeParam(filterAt),
    highlight: routeParam(highlight),
    highlightAt: routeParam(highlightAt),
  };
}
