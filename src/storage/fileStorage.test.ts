/*
 * Checks the shape of generated file names, and that an image write resolves to a failure both
 * without a host function and with one that rejects.
 */
import { enterDesktop } from '@tests/builders/desktopBridge';
import { expect, test } from 'vitest';
import { fileStorageService } from './fileStorage';

test('a name from a prompt keeps what a file name may hold', () => {
  const name = fileStorageService.generateVideoFilename('一只猫 / a cat, running through the rain');
  // The first 20 characters end just after "running"; each space, slash and comma among them
  // becomes one underscore.
  expect(name).toMatch(/^一只猫___a_cat__running_\d+_[a-z0-9]{6}\.mp4$/);
  expect(fileStorageService.generateImageFilename()).toMatch(/^image_\d+_[a-z0-9]{6}\.png$/);
});

test('a write that fails is an answer, never an exception', async () => {
  const save = () => fileStorageService.saveImage('p', 'a.png', 'data:');
  const { leave } = enterDesktop();
  expect(await save()).toEqual({ success: false, error: '当前环境不支持保存图片' });
  // An error with an empty message yields the fallback text.
  enterDesktop({ saveImage: async () => Promise.reject(new Error('')) });
  expect(await save()).toEqual({ success: false, error: '保存失败' });
  leave();
  expect(fileStorageService.getStatus().isConfigured).toBe(false);
});
