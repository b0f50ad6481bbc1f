import { BlobReader, type Entry, type FileEntry, TextWriter, ZipReader } from '@zip.js/zip.js';
import { z } from 'zod';
import { type ForeignProject, readForeignBody } from '../bodies/storedBody';
import { type AssetStore, importPackageAssets } from './importAssets';
import { unpackCut } from './packCut';
import { bundleVersion, manifestEntry, packageFormat, projectEntry } from './records';
import { unpackNode } from './unpackNodes';

const text = z.string();
const manifestAsset = z.object({
  bundleUri: text,
  archivePath: text,
  hash: text,
  mimeType: text,
  extension: text,
  size: z.number(),
});
const manifestHead = z.object({ format: z.unknown(), bundleVersion: z.unknown() });
const manifestBody = z.object({ assets: z.array(manifestAsset) });

const isFile = (entry: Entry): entry is FileEntry => !entry.directory;

async function readJson(entry: FileEntry | undefined): Promise<unknown> {
  try {
    return entry && JSON.parse(await entry.getData(new TextWriter()));
  } catch {
    return undefined;
  }
}

/**
 * A project from a package, with its media written below this device's storage root; the caller saves it. Fails before
 * anything is written when the package isn't one. Its media may be of any size, as those that come from elsewhere.
 */
export async function readProjectPackage(file: Blob, assets: AssetStore): Promise<ForeignProject> {
  const zip = new ZipReader(new BlobReader(file));
  try {
    const entries: Entry[] = await zip.getEntries().catch(() => []);
    const files = new Map(entries.filter(isFile).map(entry => [entry.filename, entry]));
    const manifest = await readJson(files.get(manifestEntry));
    const head = manifestHead.safeParse(manifest).data;
    if (head?.format !== packageFormat) throw new Error('Invalid project package format');
    if (head.bundleVersion !== bundleVersion) {
      throw new Error(`Unsupported project package version: ${head.bundleVersion}`);
    }
    const body = manifestBody.safeParse(manifest).data;
    const project = readForeignBody(await readJson(files.get(projectEntry)));
    if (!body || !project) throw new Error('Invalid project package format');

    const media = body.assets.map(asset => ({
      asset,
      async writeTo(sink: WritableStream<Uint8Array>) {
        const entry = files.get(asset.archivePath);
        if (!entry) throw new Error(`Project package asset is missing: ${asset.archivePath}`);
        await entry.getData(sink);
      },
    }));
    const imported = await importPackageAssets(media, assets);
    const nodes = project.nodes.map(node => unpackNode(node, imported));
    return { ...project, nodes, cut: unpackCut(project.cut, imported) };
  } finally {
    await zip.close();
  }
}
