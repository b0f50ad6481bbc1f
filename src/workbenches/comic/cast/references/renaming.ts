import { mapList } from '@/canvas/model/lists';
import { isEqual } from '@/canvas/model/plainValues';
import { escapeRegExp } from '@/common/texts';
import { withInputs } from '../../project/madeFrom';
import type { ComicPatch } from '../../project/patch';
import type {
  ComicAsset,
  ComicMeta,
  ComicPage,
  ComicPageInputs,
  ComicPlanFields,
  ComicProject,
} from '../../records';

/** Other letters beside a name in Latin script belong to another word. */
const wordOf = (name: string) =>
  (/^\w/.test(name) ? '(?<!\\w)' : '') + escapeRegExp(name) + (/\w$/.test(name) ? '(?!\\w)' : '');

/**
 * Puts the new name into texts. Longer names that contain the old one stay. A name of a single sign is never replaced:
 * "我" stands everywhere.
 */
function renamer(from: string, to: string, others: readonly string[]) {
  if ([...from].length < 2) return (text: string) => text;
  const longer = [...others, to].filter(name => name !== from && name.includes(from));
  const names = [...longer, from].sort((a, b) => b.length - a.length);
  const pattern = new RegExp(names.map(wordOf).join('|'), 'g');
  return (text: string) => text.replace(pattern, found => (found === from ? to : found));
}

type Rename = (text: string) => string;

/** Bubbles and narration stay as they were drawn: the picture shows the old name. */
const renamedInputs = (
  inputs: ComicPageInputs,
  from: string,
  to: string,
  rename: Rename,
): ComicPageInputs => ({
  ...inputs,
  ...Object.fromEntries(
    (['scene', 'focus', 'composition', 'emotion', 'prompt'] as const).map(field => [
      field,
      rename(inputs[field]),
    ]),
  ),
  speakers: inputs.speakers.map(speaker => (speaker === from ? to : speaker)),
  cards: inputs.cards.map(card => (card.name === from ? { ...card, name: to } : card)),
});

function renamedPage(page: ComicPage, from: string, to: string, rename: Rename): ComicPage {
  const { dialogueLines, ...texts } = page.storyboard;
  // "妈妈，我回来了" stays when she is called 林妈妈: people don't say a name that is only more exact, but "妈妈：" speaks.
  const speaker = new RegExp(`^${escapeRegExp(from)}(?=\\s*[:：(（])`, 'gm');
  const renameSaid: Rename = to.includes(from) ? text => text.replace(speaker, () => to) : rename;
  const storyboard: ComicPage['storyboard'] = Object.fromEntries(
    Object.entries(texts).map(([field, text]) => {
      const isSaid = field === 'dialogue' || field === 'narration';
      return [field, typeof text === 'string' ? (isSaid ? renameSaid : rename)(text) : text];
    }),
  );
  if (dialogueLines) {
    storyboard.dialogueLines = dialogueLines.map(line => ({
      ...line,
      ...(line.line && { line: renameSaid(line.line) }),
      ...(line.speaker === from && { speaker: to }),
    }));
  }
  const renamed = { ...page, storyboard, ...(page.prompt && { prompt: rename(page.prompt) }) };
  const after = withInputs(renamed, inputs => renamedInputs(inputs, from, to, rename));
  return isEqual(after, page) ? page : after;
}

function renamedVoices(settings: ComicProject['settings'], from: string, to: string) {
  const { characterVoices = {} } = settings.voiceover ?? {};
  if (!Object.hasOwn(characterVoices, from)) return settings;
  const { [from]: voice, ...others } = characterVoices;
  // Where the new name has a voice already, that voice stays.
  const renamed = { [to]: voice ?? '', ...others };
  return { ...settings, voiceover: { ...settings.voiceover, characterVoices: renamed } };
}

function renamedPlan<Plan extends ComicPlanFields>(
  plan: Plan,
  from: string,
  to: string,
  rename: Rename,
): Plan {
  const { outline, worldAnchors } = plan;
  const renamed = {
    ...plan,
    ...(outline && { outline: rename(outline) }),
    ...(worldAnchors && {
      worldAnchors: worldAnchors.map(anchor =>
        typeof anchor === 'object' && anchor.name === from ? { ...anchor, name: to } : anchor,
      ),
    }),
  };
  return isEqual(renamed, plan) ? plan : renamed;
}

/** A title that the user has typed stays as it is. */
function renamedMeta(meta: ComicMeta, from: string, to: string, rename: Rename): ComicMeta {
  const isPlanned = meta.plannedTitle !== undefined && meta.title === meta.plannedTitle;
  const title = isPlanned ? rename(meta.title) : meta.title;
  return {
    ...renamedPlan(meta, from, to, rename),
    ...(isPlanned && { title, plannedTitle: title }),
    chapters: mapList(meta.chapters, chapter => renamedPlan(chapter, from, to, rename)),
  };
}

/**
 * Renames an asset in all that pages and plans say, and among the speakers and their voices: pages know assets by name
 * only. While another card has the old name, the texts keep it.
 */
export function withOtherName(comic: ComicProject, asset: ComicAsset, to: string): ComicPatch {
  const from = asset.name.trim();
  const others = comic.assets.flatMap(other => (other === asset ? [] : other.name.trim()));
  if (!from || from === to || others.includes(from)) return {};
  const rename = renamer(from, to, others);
  return {
    meta: renamedMeta(comic.meta, from, to, rename),
    pages: mapList(comic.pages, page => renamedPage(page, from, to, rename)),
    ...(asset.type === 'character' && {
      characters: mapList(comic.characters, character =>
        character.name.trim() === from ? { ...character, name: to } : character,
      ),
      settings: renamedVoices(comic.settings, from, to),
    }),
  };
}
