import { type Browser, chromium, type LaunchOptions, type Page } from 'playwright-core';
import { findChromium } from '../../scripts/find-chromium.mjs';

/** Maps need WebGL, which browsers without a graphics card draw by themselves only when they are told to. */
const DRAWS_MAPS = ['--use-angle=swiftshader', '--enable-unsafe-swiftshader'];

export function openBrowser(...switches: readonly string[]): Promise<Browser> {
  return chromium.launch(browserOptions(...switches));
}

export function browserOptions(...switches: readonly string[]): LaunchOptions {
  return { executablePath: findChromium() ?? undefined, args: [...DRAWS_MAPS, ...switches] };
}

/** Everything that a page complains about from now on. */
export function complaintsOf(page: Page): readonly string[] {
  const complaints: string[] = [];
  page.on('console', (message) => {
    if (message.type() === 'error' || message.type() === 'warning') complaints.push(message.text());
  });
  page.on('pageerror', (error) => complaints.push(String(error)));
  return complaints;
}
