import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { PROJECT } from './project.mjs';

/** Runs a Node.js program in this terminal, and answers its exit code. */
export async function run(program, args, env = {}) {
  const tool = spawn(process.execPath, [program, ...args], {
    cwd: PROJECT,
    stdio: 'inherit',
    env: { ...process.env, ...env },
  });
  const [code] = await once(tool, 'exit');
  return code ?? 1;
}

/** Runs a Node.js program that has nothing to say unless it fails; answers what it said then, and null otherwise. */
export async function failureOf(program, args, env = {}) {
  const tool = spawn(process.execPath, [program, ...args], { cwd: PROJECT, env: { ...process.env, ...env } });
  const goOn = endWithUs(tool);
  let said = '';
  tool.stdout.on('data', (text) => (said += text));
  tool.stderr.on('data', (text) => (said += text));
  const [code] = await once(tool, 'close').finally(goOn);
  return code === 0 ? null : said;
}

const ENDINGS = ['SIGINT', 'SIGTERM', 'SIGHUP'];
const tools = new Set();

/**
 * After a Ctrl-C npm goes on for a minute and then undoes its work, by then perhaps that of the next start. Answers a
 * function for when the tool has ended.
 */
function endWithUs(tool) {
  if (tools.size === 0) for (const signal of ENDINGS) process.on(signal, endAll);
  tools.add(tool);
  return () => {
    tools.delete(tool);
    if (tools.size === 0) for (const signal of ENDINGS) process.off(signal, endAll);
  };
}

function endAll(signal) {
  for (const tool of tools) tool.kill('SIGKILL');
  for (const ending of ENDINGS) process.off(ending, endAll);
  process.kill(process.pid, signal);
}
