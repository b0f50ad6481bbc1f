/*
 * Holds the experts and skills that the sandbox's agent routes offer. One skill carries its text
 * inline; the other is a zip, packed on first use, whose checksum goes into the list.
 */
import { createHash } from 'node:crypto';
import { TextReader, Uint8ArrayWriter, ZipWriter } from '@zip.js/zip.js';

export const experts = [
  {
    id: 'storyboard-artist',
    version: 1,
    name: '分镜师',
    icon: 'clapperboard',
    description: '把故事拆成一个个镜头',
    persona: '你是一位分镜师。把用户的故事拆成镜头，每个镜头写清景别、机位和动作。',
    mode: 'one-shot',
    backend: 'spawn',
    enabled: true,
  },
];

/** One transparent pixel. */
export const cover = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg==',
  'base64',
);

/**
 * Keeps the promise rather than the bytes, so callers that come while the zip is being packed
 * share the same one.
 */
let storyboard: Promise<Uint8Array> | undefined;

/** A skill of several files. */
export function packSkill(): Promise<Uint8Array> {
  async function pack() {
    const zip = new ZipWriter(new Uint8ArrayWriter());
    // A fixed date keeps the time of packing out of the archive and so out of its checksum.
    const lastModDate = new Date('2026-01-01T00:00:00Z');
    await zip.add('SKILL.md', new TextReader('# 分镜\n\n按 references/shots.md 写镜头。\n'), { lastModDate });
    await zip.add('references/shots.md', new TextReader('远景、全景、中景、近景、特写。\n'), { lastModDate });
    return zip.close();
  }
  storyboard ??= pack();
  return storyboard;
}

/**
 * The checksum is taken from the same cached bytes that the download route sends, so the two
 * agree. The address goes in front of the links to the zip and the cover.
 */
export const listSkills = async (address: string) => [
  {
    name: 'prompt-writing',
    version: 1,
    kind: 'inline',
    displayName: '提示词写作',
    content: '# 提示词写作\n\n先写主体，再写光线、镜头和风格。\n',
  },
  {
    name: 'storyboard',
    version: 1,
    kind: 'package',
    displayName: '分镜',
    featured: true,
    featuredOrder: 1,
    package: {
      url: `${address}/agent/skills/storyboard.zip`,
      sha256: createHash('sha256')
        .update(await packSkill())
        .digest('hex'),
    },
    cover: { url: `${address}/agent/skills/storyboard.png`, ext: 'png' },
  },
];
