import { type CommandGroup, type EmitEvent, forStation, forWindows } from '../command';
import { DesktopNotices } from '../desktop-notices';

/** Who shows the station's notifications: the system, or its windows where the system has none. */
export type NoticesShownBy = 'system' | 'windows';

interface NotificationCommands extends CommandGroup {
  /** Asks the desktop, which may come after a station that starts at sign-in. */
  askDesktop(): Promise<NoticesShownBy>;
  /** As it was when the desktop was last asked, or had a notification to show. */
  shownBy(): NoticesShownBy;
}

/** Shows notifications and tells the station when one is clicked. */
export function notificationCommands(
  emit: EmitEvent,
  openPage: (activationToken: string | null) => Promise<void>,
): NotificationCommands {
  const clicked = (data: string) => emit('notification-clicked', { data });
  const desktop = new DesktopNotices(clicked);
  let shownBy: NoticesShownBy = 'windows';
  const askDesktop = async () => {
    shownBy = (await desktop.isAvailable()) ? 'system' : 'windows';
    return shownBy;
  };
  return {
    askDesktop,
    shownBy: () => shownBy,
    commands: {
      notify: forStation(async (args) => {
        const notice = { title: args.text('title'), body: args.text('body'), data: args.text('data') };
        shownBy = await desktop.show(notice).then(
          () => 'system',
          () => 'windows',
        );
        if (shownBy === 'windows') emit('notification-to-show', notice);
      }),
      notification_permission: forWindows(async () => ((await askDesktop()) === 'system' ? 'granted' : 'windows')),
      notification_clicked: forWindows((args) => clicked(args.text('data'))),
      /** Brings the station before the person at the machine, when no window of it is in front. */
      open_page: forStation(() => openPage(desktop.activationToken)),
    },
    windowEvents: ['notification-to-show'],
    stop: () => desktop.stop(),
  };
}
