/*
 * Runs the storage location form in a browser against a faked desktop bridge and checks that the
 * stored root changes only after the host has accepted a path. One render goes through a refused
 * folder, a host failure and a success, so the steps depend on their order.
 */
import { enterDesktop } from '@tests/builders/desktopBridge';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { useApiConfigStore } from '@/account/apiConfig';
import { GlobalToastHost } from '@/kit/dialogs/GlobalToastHost';
import { StorageLocation } from './StorageLocation';

test('browsing only fills the field; a path counts once the host has taken it', async () => {
  // Fails once and succeeds from then on: the first apply that gets as far as the host uses up the
  // failure.
  const setStorageConfig = vi.fn().mockResolvedValueOnce({ success: false, error: '磁盘已满' });
  setStorageConfig.mockResolvedValue({ success: true });
  const desktop = enterDesktop({
    setStorageConfig,
    // Every folder measures 1024 bytes here, so this former root shows both the note on its media
    // and the one on its bin.
    getStorageConfig: async () => ({ success: true, formerRoots: ['/older'] }),
    // Starts with the same letters as the install folder but lies beside it, so it must pass where
    // "/apps/Tavrel/media" is refused.
    selectFolder: async () => '/apps/Tavrel-data',
    getAppInstallDir: vi.fn().mockResolvedValue({ success: true, installDir: '/apps/Tavrel' }),
    getDirectorySize: vi.fn().mockResolvedValue({ success: true, size: 1024 }),
  });
  onTestFinished(desktop.leave);
  useApiConfigStore.setState({ storageRootPath: '/old' });
  await render(
    <>
      <StorageLocation revision={0} />
      <GlobalToastHost />
    </>,
  );
  async function apply(outcome: string) {
    await page.getByRole('button', { name: '应用路径' }).click();
    await expect.element(page.getByText(outcome)).toBeInTheDocument();
    return useApiConfigStore.getState().storageRootPath;
  }

  // Refused before setStorageConfig is called, so the queued failure is still there for the next
  // apply.
  await page.getByLabelText('存储路径').fill('/apps/Tavrel/media');
  expect(await apply('不能设置为应用安装目录')).toBe('/old');
  const field = page.getByLabelText('存储路径');
  async function browse() {
    await page.getByRole('button', { name: '浏览' }).click();
    await expect.element(field).toHaveValue('/apps/Tavrel-data');
  }
  await browse();
  expect(setStorageConfig).not.toHaveBeenCalled();
  expect(await apply('磁盘已满')).toBe('/old');
  // A failed apply also drops what was typed, which is why the folder has to be browsed for again.
  await expect.element(field).toHaveValue('/old');
  await browse();
  expect(await apply('存储路径已应用')).toBe('/apps/Tavrel-data');
  await expect.element(page.getByText(/旧文件夹 .older：.*素材仍在使用，请勿删除/)).toBeInTheDocument();
  await expect.element(page.getByText(/文件回收站 .older.\.trash：.*可以直接删除/)).toBeInTheDocument();
});
