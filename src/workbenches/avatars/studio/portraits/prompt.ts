import { type RestyleKind, restyleKinds } from '../../records';
import type { PortraitParams } from '../records';
import { inRestyleOrder, restyleVocabulary } from '../vocabulary/vocabulary';
import { genderWords, unrestricted } from './options';

interface Described {
  description: string;
  params: Pick<PortraitParams, 'age' | 'gender' | 'region'>;
  refUrl?: string;
  restyleKinds?: readonly RestyleKind[];
}

const wordsOf = (kinds: readonly RestyleKind[]) =>
  kinds.map(kind => restyleVocabulary[kind].label).join('、');

function keepThePerson(kinds: readonly RestyleKind[]): string {
  const kept = kinds.length > 0 ? '身份、五官、发型与肤色' : '身份、五官与肤色';
  const framing = kinds.length > 0 && !kinds.includes('pose') ? '不得局部放大或重新取景。' : '';
  return `保持参考图中人物的${kept}一致，不得换成另一个人。${framing}`;
}

function changeOnly(kinds: readonly RestyleKind[]): string {
  const others = restyleKinds.filter(kind => !kinds.includes(kind));
  return `只修改：${wordsOf(kinds)}。${others.length > 0 ? `${wordsOf(others)}保持不变。` : ''}`;
}

function person({ age, gender, region }: Described['params']): string {
  const traits = [age !== unrestricted && age, gender && genderWords[gender], region && `${region}面孔`];
  const given = traits.filter(Boolean);
  return given.length > 0 ? `人物：${given.join('、')}。` : '';
}

/** The prompt for the image model: the user's words, and before them the rules that have to hold. */
export function composePortraitPrompt({ description, params, refUrl, restyleKinds = [] }: Described): string {
  const kinds = inRestyleOrder(restyleKinds);
  return [
    refUrl && keepThePerson(kinds),
    kinds.length > 0 && changeOnly(kinds),
    person(params),
    description.trim(),
  ]
    .filter(Boolean)
    .join('\n');
}
