/** The characters that asset names are made of most often, each before its initial. */
const assetInitials = '美m女n小x白b人r物w场c景j猫m狗g树s花h车c房f山s水s大d男n老l少s红h绿l蓝l黄h黑h金j银y';
const textInitials = '美m女n白b人r物w场c景j提t示s词c理l助z手s工g具j编b写x码m脚j本b好h快k慢m新x旧j大d';

function tableOf(pairs: string): Map<string, string> {
  return new Map(
    Array.from(pairs.matchAll(/(.)(\w)/g), ([, character = '', initial = '']) => [character, initial]),
  );
}

const initialsWith = (table: Map<string, string>) => (name: string) =>
  Array.from(name, character => table.get(character) ?? '').join('');

/** Pinyin initials of an asset's name, for searches in Latin letters. Characters outside the table add nothing. */
export const assetPinyinPrefix = initialsWith(tableOf(assetInitials));

/** The initials for names of saved texts. */
export const textAssetPinyinPrefix = initialsWith(tableOf(textInitials));
