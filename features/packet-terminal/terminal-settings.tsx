/*
 * Offers two switches for the packet terminal: whether calls are taken, and whether lines show
 * their times. Each switch draws its position from the engine's config and writes back through
 * `updateConfig`, with no copy kept here, so it moves once the config has changed. The line under
 * the first switch also depends on the connected radios.
 */
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { trackSettingChanged } from '../../foundation/reports/analytics';
import { SectionHeading, SettingsGroup, ToggleRow } from '../../ui';
import { onOrOff } from '../settings/save-setting';
import { useConnectedRadios } from './use-packet-terminal';

export function TerminalSettings() {
  const t = useT();
  const takesCalls = useEngineValue(({ config }) => config.packetIncomingCalls);
  const lineTimes = useEngineValue(({ config }) => config.packetLineTimes);
  const callsign = useEngineValue(({ config }) => config.callsign);
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  // Affects only the wording: calls can be switched on or off with no radio connected.
  const hasRadio = useConnectedRadios().length > 0;

  function takeCalls(on: boolean) {
    trackSettingChanged('packet_take_calls', onOrOff(on));
    detached('packet.takeCalls', updateConfig({ packetIncomingCalls: on }));
  }

  function showTimes(on: boolean) {
    trackSettingChanged('packet_line_times', onOrOff(on));
    detached('packet.lineTimes', updateConfig({ packetLineTimes: on }));
  }

  // The order matters: when calls are off, that is said whatever the radios do. The callsign is
  // named only when calls are on and at least one radio is connected.
  function callsDetail(): string {
    if (!takesCalls) return t('packetTerminal.takeCalls.off');
    return hasRadio ? t('packetTerminal.takeCalls.on', { callsign }) : t('packetTerminal.takeCalls.noRadio');
  }

  return (
    <>
      <SectionHeading label={t('packetTerminal.settingsHeading')} />
      <SettingsGroup>
        <ToggleRow
          title={t('packetTerminal.takeCalls')}
          detail={callsDetail()}
          info={{
            text: t('packetTerminal.takeCalls.info'),
            placement: 'packet.takeCalls',
            docs: 'packet-terminal#taking-calls',
          }}
          value={takesCalls}
          onChange={takeCalls}
        />
        <ToggleRow
          title={t('packetTerminal.lineTimes')}
          detail={t('packetTerminal.lineTimes.detail')}
          value={lineTimes}
          onChange={showTimes}
        />
      </SettingsGroup>
    </>
  );
}
