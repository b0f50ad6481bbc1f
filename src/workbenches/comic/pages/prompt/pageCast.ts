import type { ComicAsset, ComicPage, ComicProject } from '../../records';
import { describeCharacter, pageTextOf } from './pageFacts';
import { clean } from './texts';

/** Somebody who may be on a page, as the model is told of him. */
export interface CastMember {
  name: string;
  role: string;
  description: string;
  /** With his picture, if there is one. */
  card?: ComicAsset;
  isNamed: boolean;
}

type PageWords = Pick<ComicPage, 'storyboard' | 'prompt'>;

const hasPicture = ({ image }: ComicAsset) => Boolean(image?.trim());

/** Of several cards with one name the last counts, before all those that have no picture. */
function cardsByName(assets: readonly ComicAsset[]): Map<string, ComicAsset> {
  const cards = new Map<string, ComicAsset>();
  for (const card of assets) {
    const name = card.type === 'character' ? clean(card.name) : '';
    const known = cards.get(name);
    if (name && !(known && hasPicture(known) && !hasPicture(card))) cards.set(name, card);
  }
  return cards;
}

const namedFirst = <Item extends { isNamed: boolean }>(items: readonly Item[]): Item[] =>
  items.toSorted((a, b) => Number(b.isNamed) - Number(a.isNamed));

/**
 * Who may be on a page, those that it names first: the characters of its chapter's plan, and whoever else has a card and is
 * named there. What a card says wins over the plan, or two descriptions of the same person would meet in one prompt.
 */
export function castOf(
  page: PageWords,
  { characters, assets }: Pick<ComicProject, 'characters' | 'assets'>,
): CastMember[] {
  const pageText = pageTextOf(page);
  const cards = cardsByName(assets);
  const planned = new Map(characters.map(character => [clean(character.name), character]));
  const named = [...cards.keys()].filter(name => pageText.includes(name));
  const names = new Set([...planned.keys(), ...named].filter(Boolean));
  return namedFirst(
    [...names].map(name => {
      const card = cards.get(name);
      const character = planned.get(name);
      return {
        name,
        role: clean(character?.role),
        description: clean(card?.description) || clean(character && describeCharacter(character)),
        card,
        isNamed: pageText.includes(name),
      };
    }),
  );
}

/** The places and things of a page, those that it names first. The others are there only if its chapter's plan has them. */
export function settingsOf(
  page: PageWords,
  { meta, assets }: Pick<ComicProject, 'meta' | 'assets'>,
): ComicAsset[] {
  const pageText = pageTextOf(page);
  const isPlanned = (name: string) =>
    meta.worldAnchors?.some(anchor =>
      typeof anchor === 'string' ? anchor.includes(name) : clean(anchor.name) === name,
    );
  const settings = assets.flatMap(asset => {
    const name = asset.type === 'character' ? '' : clean(asset.name);
    const isNamed = pageText.includes(name);
    return name && (isNamed || isPlanned(name)) ? { asset, isNamed } : [];
  });
  return namedFirst(settings).map(({ asset }) => asset);
}
