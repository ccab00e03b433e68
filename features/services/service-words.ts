import type { ServiceManifest } from './manifest';

type Say = (text: string) => string;

/** A service with all that people read of it put through `say`. What is sent to it stays as it is. */
export function reworded(service: ServiceManifest, say: Say): ServiceManifest {
  return {
    ...said(service, say, 'name', 'description', 'notes', 'silenceHint'),
    commands: service.commands.map((command) => ({
      ...said(command, say, 'label', 'description'),
      fields: command.fields.map((field) => ({
        ...said(field, say, 'label', 'placeholder', 'help', 'patternHelp'),
        ...(field.options && { options: field.options.map((option) => said(option, say, 'label')) }),
      })),
    })),
  };
}

function said<Part extends object>(part: Part, say: Say, ...names: readonly (keyof Part)[]): Part {
  const words = names.flatMap((name) => {
    const text = part[name];
    return typeof text === 'string' ? [[name, say(text)]] : [];
  });
  return { ...part, ...Object.fromEntries(words) };
}

/** Every text of these services that reads differently in another language. What has no small letters doesn't. */
export function wordsOf(services: readonly ServiceManifest[]): ReadonlySet<string> {
  const words = new Set<string>();
  const note = (text: string) => {
    if (/[a-z]/.test(text)) words.add(text);
    return text;
  };
  for (const service of services) reworded(service, note);
  return words;
}
