import { Arguments, type CommandGroup, type EmitEvent, forStation } from '../command';
import { bluetoothSerialCommands } from './bluetooth-serial';
import { garminCommands } from './garmin';

/** What only one operating system has, behind one command: a host without it says so like for any other command. */
export function osCommands(emit: EmitEvent): CommandGroup {
  const { commands, stop } = commandsOf(process.platform, emit);
  return {
    commands: {
      os_invoke: forStation((args) => {
        const name = args.text('name');
        const command = Object.hasOwn(commands, name) ? commands[name] : undefined;
        if (!command) throw new Error(`no command called "${name}"`);
        return command.run(new Arguments(args.value('args')));
      }),
    },
    stop,
  };
}

function commandsOf(platform: NodeJS.Platform, emit: EmitEvent): CommandGroup {
  switch (platform) {
    case 'linux':
      return bluetoothSerialCommands();
    case 'win32':
      return garminCommands(emit);
    default:
      return { commands: {} };
  }
}
