import { expect, test } from 'vitest';
import { Announced, Published } from './service';
import { Succession } from './succession';

test('whoever holds a service goes on with its successor until they have had enough', async () => {
  const radio = (name: string) => ({
    radio: {
      state: new Published(name),
      alarms: new Announced<string>(),
      say: async (text: string) => `${name}: ${text}`,
    },
  });
  const [first, second] = [radio('first'), radio('second')];
  const succession = new Succession(first);
  const { state, alarms, say } = succession.services.radio;
  const heard: string[] = [];
  const ends = [state.subscribe(() => heard.push(state.get())), alarms.listen((alarm) => heard.push(alarm))];

  // Adopting by itself calls the state's handler, which puts 'second' into `heard` though nobody
  // set a state.
  succession.adopt(second);
  expect([state.get(), await say('hello')]).toEqual(['second', 'second: hello']);
  first.radio.state.set('late');
  second.radio.alarms.announce('fire');
  // With both subscriptions ended, neither the next change of provider nor its alarm may add to
  // `heard`.
  for (const end of ends) end();
  succession.adopt(first);
  first.radio.alarms.announce('too late');
  expect(heard).toEqual(['second', 'fire']);
});
