import { oncePer } from '@/common/oncePer';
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
type Cast = Pick<ComicProject, 'meta' | 'characters' | 'assets'>;

const hasPicture = ({ image }: Pick<ComicAsset, 'image'>) => Boolean(image?.trim());

/** Pages know a card by what it is and by its name. */
export const cardKey = ({ type, name }: Pick<ComicAsset, 'type' | 'name'>): string =>
  `${type}/${clean(name)}`;

/** The cards by their keys. Of several with the same name one with a picture wins, and of those the last one. */
export const cardsByKey = oncePer((assets: readonly ComicAsset[]): ReadonlyMap<string, ComicAsset> => {
  const cards = new Map<string, ComicAsset>();
  for (const card of assets) {
    const key = cardKey(card);
    const known = cards.get(key);
    if (clean(card.name) && !(known && hasPicture(known) && !hasPicture(card))) cards.set(key, card);
  }
  return cards;
});

/** The cards of whom and what a page names, people first. */
export function namedCards(page: PageWords, { assets }: Pick<ComicProject, 'assets'>): ComicAsset[] {
  const pageText = pageTextOf(page);
  const named = [...cardsByKey(assets).values()].filter(({ name }) => pageText.includes(clean(name)));
  const isPerson = ({ type }: ComicAsset) => type === 'character';
  return [...named.filter(isPerson), ...named.filter(card => !isPerson(card))];
}

/** Whether only the picture tells how a card looks: one of the user's own, whose description he has emptied. */
export const isToldByPicture = (card: ComicAsset | undefined): boolean =>
  card !== undefined && hasPicture(card) && !card.drawnFrom && card.description?.trim() === '';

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
  const cards = cardsByKey(assets);
  const planned = new Map(characters.map(character => [clean(character.name), character]));
  const named = namedCards(page, { assets }).flatMap(({ type, name }) =>
    type === 'character' ? clean(name) : [],
  );
  const names = new Set([...planned.keys(), ...named].filter(Boolean));
  return namedFirst(
    [...names].map(name => {
      const card = cards.get(cardKey({ type: 'character', name }));
      const character = isToldByPicture(card) ? undefined : planned.get(name);
      return {
        name,
        role: clean(planned.get(name)?.role),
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
  const isPlanned = ({ name }: ComicAsset) =>
    meta.worldAnchors?.some(anchor =>
      typeof anchor === 'string' ? anchor.includes(clean(name)) : clean(anchor.name) === clean(name),
    );
  const all = [...namedCards(page, { assets }), ...[...cardsByKey(assets).values()].filter(isPlanned)];
  return [...new Set(all)].filter(({ type }) => type !== 'character');
}

export const mostReferences = 5;
/** In a larger cast, the model is shown only the characters that are on the page. */
const smallCast = 8;

/** The cards whose pictures can go with a page: whom and what it names, then the others. */
export function cardsForPage(page: PageWords, comic: Cast): ComicAsset[] {
  const cast = castOf(page, comic);
  const named = cast.flatMap(({ card, isNamed }) => (isNamed && card) || []);
  const others = comic.characters.length <= smallCast ? cast.flatMap(({ card }) => card ?? []) : [];
  return [...new Set([...named, ...namedCards(page, comic), ...others, ...settingsOf(page, comic)])];
}

/** The pictures that go along, of these cards. */
export const sheetsOf = (cards: readonly ComicAsset[]): string[] =>
  [...new Set(cards.flatMap(({ image }) => image?.trim() || []))].slice(0, mostReferences);

/** The pictures that the model is shown with a page. */
export const choosePageReferences = (page: PageWords, comic: Cast): string[] =>
  sheetsOf(cardsForPage(page, comic));
