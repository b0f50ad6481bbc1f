function nullWhenMissing(error: unknown): null {
  if (error instanceof Error && error.name === 'NotFoundError') return null;
  throw error;
}

/** The files of one directory in the origin's private file store. */
export class PrivateFileAdapter {
  constructor(private readonly directoryName = 'media') {}

  static isSupported(): boolean {
    return typeof globalThis.navigator?.storage?.getDirectory === 'function';
  }

  /**
   * The file has lost its media type, and can't be read any more once it is replaced or removed. An empty one counts as
   * missing: it was begun, and the page or the disk's room ended before its bytes had come.
   */
  async get(key: string): Promise<File | null> {
    const directory = await this.directory();
    const file = await directory
      .getFileHandle(key)
      .then(handle => handle.getFile())
      .catch(nullWhenMissing);
    return file?.size ? file : null;
  }

  async set({ key, value }: { key: string; value: Blob }): Promise<void> {
    const handle = await (await this.directory()).getFileHandle(key, { create: true });
    const stream = await handle.createWritable();
    try {
      await stream.write(value);
      await stream.close();
    } catch (error) {
      // An open stream keeps the file from being removed.
      await stream.abort().catch(() => {});
      throw error;
    }
  }

  async remove(key: string): Promise<void> {
    await (await this.directory()).removeEntry(key).catch(nullWhenMissing);
  }

  async list(): Promise<string[]> {
    const names: string[] = [];
    for await (const name of (await this.directory()).keys()) names.push(name);
    return names;
  }

  async clear(): Promise<void> {
    for (const name of await this.list()) await this.remove(name);
  }

  private async directory(): Promise<FileSystemDirectoryHandle> {
    const root = await navigator.storage.getDirectory();
    return root.getDirectoryHandle(this.directoryName, { create: true });
  }
}
