import { mapList } from '@/canvas/model/lists';
import { withoutUndefined } from '@/canvas/model/nodeData';
import { isEqual } from '@/canvas/model/plainValues';
import { type ComicScope, noChapter, scopeComic, shortStory } from '../../project/chapters';
import { comicId, markGeneratedPagesStale } from '../../project/comicProject';
import type { ComicPatch } from '../../project/patch';
import type { ComicAsset, ComicAssetType, ComicCharacter, ComicPage, ComicProject } from '../../records';

/** What the user writes about an asset. */
export interface AssetDraft {
  type: ComicAssetType;
  name: string;
  description: string;
  aspectRatio: string;
}

export const assetDraftOf = (asset?: ComicAsset): AssetDraft => ({
  type: asset?.type ?? 'character',
  name: asset?.name ?? '',
  description: asset?.description ?? '',
  aspectRatio: asset?.aspectRatio?.trim() || '16:9',
});

/** Changes the pictures that pages are drawn after. */
export function withReference(
  comic: ComicProject,
  assetId: string,
  fields: Partial<ComicAsset>,
): ComicPatch | undefined {
  const assets = mapList(comic.assets, asset => {
    const isSame = Object.entries(fields).every(
      ([field, value]) => asset[field as keyof ComicAsset] === value,
    );
    return asset.id !== assetId || isSame ? asset : withoutUndefined({ ...asset, ...fields });
  });
  if (assets === comic.assets) return undefined;
  return { assets, pages: markGeneratedPagesStale(comic) };
}

const escaped = (text: string) => text.replace(/[\\^$.*+?()[\]{}|/-]/g, '\\$&');

/** In the lines of a prompt that describe this character: "角色 小满: 红色雨衣". */
function describeInPrompt(prompt: string, name: string, description: string): string {
  const line = new RegExp(`(角色\\s*${escaped(name)}\\s*:).*\\S.*`, 'g');
  return prompt.replace(line, (_, head: string) => `${head} ${description.trim()}`);
}

function renamedVoices({ settings }: ComicProject, from: string, to: string): ComicProject['settings'] {
  const { voiceover } = settings;
  const voices = Object.entries(voiceover?.characterVoices ?? {});
  if (!voices.some(([name]) => name === from)) return settings;
  const characterVoices = Object.fromEntries(
    voices.map(([name, voice]) => [name === from ? to : name, voice]),
  );
  return { ...settings, voiceover: { ...voiceover, characterVoices } };
}

function renameSpeaker(page: ComicPage, from: string, to: string): ComicPage {
  const { dialogueLines } = page.storyboard;
  if (!dialogueLines?.some(({ speaker }) => speaker === from)) return page;
  const renamed = dialogueLines.map(line => (line.speaker === from ? { ...line, speaker: to } : line));
  return { ...page, storyboard: { ...page.storyboard, dialogueLines: renamed } };
}

/** A character is known by its name: in the plan, as a speaker, and by its voice. */
function withCharacterEdit(comic: ComicProject, before: ComicAsset, after: ComicAsset): ComicPatch {
  const { description = '' } = after;
  const isDescribed = description !== (before.description ?? '');
  return {
    characters: mapList(comic.characters, character =>
      character.name === before.name
        ? { ...character, name: after.name, ...(isDescribed && { description }) }
        : character,
    ),
    pages: mapList(comic.pages, page => {
      const prompt =
        page.prompt && isDescribed ? describeInPrompt(page.prompt, before.name, description) : page.prompt;
      const spoken = before.name === after.name ? page : renameSpeaker(page, before.name, after.name);
      return prompt === page.prompt ? spoken : { ...spoken, prompt };
    }),
    settings: renamedVoices(comic, before.name, after.name),
  };
}

/** Pages keep their state: the user decides which are to be drawn again. */
export function withAssetEdit(
  comic: ComicProject,
  assetId: string,
  draft: AssetDraft,
): ComicPatch | undefined {
  const before = comic.assets.find(({ id }) => id === assetId);
  if (!before || isEqual(draft, assetDraftOf(before))) return undefined;
  const { name, description, aspectRatio } = draft;
  const after: ComicAsset = { ...before, name: name.trim() || before.name, description, aspectRatio };
  // A sheet that was ordered for the old words isn't wanted any more.
  delete after.task;
  return {
    assets: mapList(comic.assets, asset => (asset === before ? after : asset)),
    ...(before.type === 'character' && withCharacterEdit(comic, before, after)),
  };
}

/** Pages show a character only when the plan of their chapter has it too. */
export function withNewAsset(
  comic: ComicProject,
  scope: ComicScope,
  { type, name, description, aspectRatio }: AssetDraft,
  fields: Partial<ComicAsset> = {},
): { asset: ComicAsset; patch: ComicPatch } {
  const id = comicId('asset');
  const asset: ComicAsset = { ...fields, id, type, name: name.trim(), description, aspectRatio };
  const isKnown =
    scope === noChapter ||
    scopeComic(comic, scope).characters.some(({ name: other }) => other === asset.name);
  const character: ComicCharacter = {
    id: comicId('char'),
    name: asset.name,
    appearance: {},
    description,
    ...(scope !== shortStory && { chapterId: scope }),
  };
  const characters = type === 'character' && !isKnown ? [...comic.characters, character] : comic.characters;
  return { asset, patch: { assets: [...comic.assets, asset], characters } };
}

/** Pages that were drawn after its picture are to be drawn again. */
export function withoutAsset(comic: ComicProject, assetId: string): ComicPatch | undefined {
  const removed = comic.assets.find(({ id }) => id === assetId);
  if (!removed) return undefined;
  return {
    assets: comic.assets.filter(asset => asset !== removed),
    ...(removed.type === 'character' && {
      characters: comic.characters.filter(({ name }) => name !== removed.name),
    }),
    ...(removed.image && { pages: markGeneratedPagesStale(comic) }),
  };
}
