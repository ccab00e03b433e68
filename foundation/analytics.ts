/** The calls by which screens tell what is used. Nothing collects it yet. */

export function trackEvent(_category: string, _action: string, _name?: string, _value?: number): void {}

export function trackInfoOpened(_tip: string): void {}

export function trackInfoDocsFollowed(_tip: string): void {}
