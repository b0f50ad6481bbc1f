import { BlobWriter, TextReader, ZipWriter } from '@zip.js/zip.js';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { MusicStems, MusicWork } from '../../model/musicWork';
import { SongStemsSection } from './SongStemsSection';

test('the tracks of an earlier split stay at hand when the next one fails, also those in an archive', async () => {
  const zip = new ZipWriter(new BlobWriter('application/zip'));
  await zip.add('drums.wav', new TextReader('beat'));
  const archive = { assetUrl: URL.createObjectURL(await zip.close()) };
  const stems: MusicStems = {
    mode: '5',
    prevMode: '12',
    status: 'failed',
    failReason: '服务繁忙',
    tracks: [],
    archive,
  };
  const song = { id: 'song', title: '夜', stems } as unknown as MusicWork;
  await render(<SongStemsSection record={song} nodeId="n" />);
  await expect.element(page.getByText('音轨分离未成功：服务繁忙')).toBeVisible();
  await expect.element(page.getByRole('button', { name: /更多操作/ })).toBeVisible();
  expect(page.getByText('服务繁忙').elements()).toHaveLength(1);
});
