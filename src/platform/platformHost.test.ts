import { enterDesktop } from '@tests/builders/desktopBridge';
import { afterEach, expect, test, vi } from 'vitest';
import type { DesktopBridge } from '@/common/bridge/api';
import { getPlatformHost, platformHost } from './platformHost';

afterEach(() => {
  globalThis.DesktopBridge = undefined;
});

test('the facade follows the bridge: one per bridge object, with what that bridge offers', () => {
  const web = getPlatformHost();
  expect(web.kind).toBe('web');
  expect(getPlatformHost()).toBe(web);

  const formatBytes = vi.fn();
  enterDesktop({ formatBytes });
  const desktop = getPlatformHost();
  expect(desktop.kind).toBe('desktop');
  expect(getPlatformHost()).toBe(desktop);
  expect(platformHost.media.formatBytes).toBe(formatBytes);
  expect('openExternal' in platformHost.shell).toBe(false);

  const agent = { stop: vi.fn() } as unknown as NonNullable<DesktopBridge['qel']>;
  if (globalThis.DesktopBridge) globalThis.DesktopBridge.qel = agent;
  expect(platformHost.qel).toBe(agent);
});

test('in a browser a member without a back end says so, never fires, or does nothing', async () => {
  const { process, shell } = platformHost as unknown as Record<
    string,
    Record<string, (...args: unknown[]) => unknown>
  >;
  expect(await process?.trimVideo?.()).toEqual({
    success: false,
    code: 'PLATFORM_UNSUPPORTED',
    error: '当前平台不支持：web.trimVideo',
  });
  expect(await process?.extractVideoCopy?.()).toEqual({
    ok: false,
    error: '当前平台不支持：web.extractVideoCopy',
  });
  expect(shell?.onPowerGap?.(() => {})).toBeTypeOf('function');
  expect(shell?.closeWindow?.()).toBeUndefined();
  expect(shell?.isOwnJpegOnClipboard?.()).toBe(false);
});

test('the missing agent runtime can be awaited and listened to; calling it fails with the name', async () => {
  const agent = platformHost.qel as unknown as Record<string, (...args: unknown[]) => unknown>;
  expect(await agent).toBe(agent);
  expect(agent.onStateChanged?.(() => {})).toBeTypeOf('function');
  await expect(agent.start?.()).rejects.toMatchObject({
    name: 'PlatformUnsupportedError',
    feature: 'web.qel.start',
  });
});
