import type { ComicAsset, ComicPage, ComicProject } from '../../records';
import { describeCharacter, pageTextOf } from './pageFacts';
import { clean } from './texts';

/** A character who may be on a page, as prompts describe him. */
export interface CastMember {
  name: string;
  role: string;
  description: string;
  /** The character's card, preferably one with a picture. */
  card?: ComicAsset;
  isNamed: boolean;
}

type PageWords = Pick<ComicPage, 'storyboard' | 'prompt'>;

const hasPicture = ({ image }: ComicAsset) => Boolean(image?.trim());

/**
 * The characters' cards by name. Of several with the same name a card with a picture wins, and of those the last one.
 */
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
 * The characters who may be on a page, those that it names first: all of its chapter's plan, and others that have a
 * card and are named on the page. A card's description replaces the plan's, or two descriptions of one person would
 * meet in a prompt.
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

/** The places and things that a page names, then those of its chapter's plan. */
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
