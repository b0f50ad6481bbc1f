/*
 * Runs the drafts adapter over small made-up hosts, with a Map as its settings, to check which
 * root it remembers and how refusals reach the caller. Each adapterOver call begins with empty
 * settings, so no remembered folder passes from one case to the next.
 */
import { expect, test } from 'vitest';
import { createJianyingDraftAdapter, type DraftHost } from './jianyingDrafts';

function adapterOver(host?: Partial<DraftHost>) {
  const stored = new Map<string, string>();
  return createJianyingDraftAdapter({
    // A host needs just the methods that its test reaches, hence the cast.
    api: () => host as DraftHost | undefined,
    storage: () => ({ read: key => stored.get(key) ?? null, write: (key, value) => stored.set(key, value) }),
  });
}

test('only a folder that was picked for Jianying takes the place of the detected one', async () => {
  // The first pick serves another purpose and is not remembered, the second is, and null is a
  // dialog left without a choice, which keeps the second.
  const picks = ['/elsewhere', '/drafts', null];
  const drafts = adapterOver({
    jianyingDetectRoot: async () => '/found',
    jianyingPickRoot: async () => picks.shift() ?? null,
  });
  const roots = [];
  for (const purpose of ['saveAs', 'jianying', 'jianying'] as const) {
    await drafts.pickRoot({ purpose });
    roots.push((await drafts.getRoot({})).root);
  }
  expect(roots).toEqual(['/found', '/drafts', '/drafts']);
});

test('what cannot be done is a failure with its reason', async () => {
  // Without a host, getRoot still answers, while pickRoot fails.
  expect(await adapterOver().getRoot({})).toEqual({ supported: false, root: null });
  await expect(adapterOver().pickRoot({ purpose: 'saveAs' })).rejects.toThrow('请使用Tavrel桌面版');
  const drafts = adapterOver({
    jianyingPutFile: async () => ({ success: false, error: '磁盘已满' }),
    // Brings no error text, so the adapter's own words have to appear.
    showItemInFolder: async () => ({ success: false }),
  });
  // This host exists but has no folder dialog, which is a different failure from having no host.
  await expect(drafts.pickRoot({ purpose: 'saveAs' })).rejects.toThrow('无法选择文件夹');
  await expect(drafts.putFile({ token: 't', relPath: 'a', bytes: new Blob(['a']) })).rejects.toThrow(
    '磁盘已满',
  );
  await expect(drafts.reveal({ path: '/a' })).rejects.toThrow('无法打开文件夹');
});
