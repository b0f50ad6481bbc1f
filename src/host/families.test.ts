import { startSandbox } from '@sandbox/server';
import { openHostFiles } from '@tests/builders/hostFiles';
import { afterAll, expect, test } from 'vitest';
import { withTimeout } from '@/common/async';
import { allMembers, channelOf } from '@/common/bridge/members';
import { type Caller, createChannels } from './channels';
import { createSignedAdminApi } from './cloud/signedAdminApi';
import { families } from './families';
import { createCurrentAccount } from './gateway/currentAccount';
import type { HostServices } from './services';

const sandbox = await startSandbox();
afterAll(sandbox.stop);

/** A machine without a desktop: everything that is asked of it fails. */
const noDesktop = new Proxy({} as HostServices['desktop'], {
  get: () => () => Promise.reject(new Error('no desktop')),
});

async function openHost() {
  const { services, paths } = await openHostFiles(noDesktop);
  const { installation } = sandbox;
  const channels = createChannels();
  for (const register of families) {
    register(channels, {
      ...services,
      installation,
      adminApi: createSignedAdminApi({ installation, userData: paths.userData }),
      account: createCurrentAccount(),
    });
  }
  return channels;
}

// Vitest also fails on an error that nobody has caught: in the host it could end the application.
test.each<[string, unknown]>([
  ['nothing', undefined],
  ['null', null],
  ['a number', 5],
  ['an empty text', ''],
  ['a text that is no path', 'a\0b'],
  ['an empty record', {}],
  ['an empty list', []],
])(
  '%s for every argument is answered by every member',
  async (_, value) => {
    const channels = await openHost();
    const page: Caller = { id: 'page', push: () => {}, onGone: () => () => {} };
    const args = Array(5).fill(value);
    const silent: string[] = [];
    await Promise.all(
      allMembers.map(async member => {
        const answer = channels.call(page, channelOf(member), args).catch(() => {});
        await withTimeout(answer, 20_000, member).catch(() => silent.push(member));
      }),
    );
    expect(silent).toEqual([]);
  },
  30_000,
);
