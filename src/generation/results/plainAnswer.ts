const yes = '(?:(?:好的|当然(?:可以)?|没问题|Sure|Certainly|Of course)[，,！!。]\\s*)';
const done = '(?:改写|润色|优化|调整|修改|增强|精简|扩写|创作|生成)';
/** What models are asked for. Their texts seldom speak of that themselves, and more often of the other kinds. */
const asked = '(?:文案|口播稿|脚本|歌词|歌曲?名|提示词)';
const kind = `(?:${asked}|正文|文字|文本|版本|指令清单)`;
const label = `(?:口播|短视频|[修生]图)*(?:${asked}|正文|(?:画风|形象|动作|音乐)描述)`;

const greetings = [
  `(?:${yes}{1,3}|(?:以下|下面)[是为])[^\\n：:]*${kind}[：:]\\s*\\n`,
  `[^\\n：:。]{0,40}(?:${done}后?的[^\\n：:。]{0,20}(?:${kind}|描述|故事|内容)[^\\n：:。]{0,20}|(?:改写|润色)(?:后|如下))[：:]`,
  `${yes}?Here(?:'s| is) (?:a|the|your) (?:polished|rewritten|revised)[^\\n:]*:`,
  `(?:【${label}】|${label}[：:\\n]|结果[：:])`,
];
const farewells = [
  `希望这[^\\n，。]{0,6}(?:${asked}|描述|版本)`,
  '希望(?:您会?喜欢|对您有帮助)[！!。]*$',
  // An offer to change something else than the text is the text's own: 如果您需要调整方案，随时告诉我。
  '(?:希望这[^\\n]*)?如(?:需|果[您你]?[需想希觉还])[^\\n]*(?:改写|润色|调整|修改|(?:语气|长度|韵脚|风格的版本)[^\\n]*)[，,]?(?:请|随时|我?可以(?:告诉|继续|帮)|告诉我)',
  '需要我[^\\n]*(?:改[得成写]|调整成|风格的版本)[^\\n]*吗',
  '[（(](?:注[：:])?(?:全文|共|约|总?字数)[^\\n]{0,4}\\d+ *字',
  'Let me know if [^\\n]*(?:changes|adjust)',
];

/** What models write around a text, and what is left of it. */
const remarks: [RegExp, string][] = [
  [/^ *(?:```.*|-{3,}) *$|^ *>(?: |$)/gm, ''],
  [/\n[#*【 ]*(?:(?:改写|润色|优化|修改)(?:说明|亮点)|(?<=[#*【] ?)说明)[】*：:\n][\s\S]*$/, ''],
  [new RegExp(`^ *(?:${yes}?#{1,6} .*|\\*\\*《[^》\\n]+》\\*\\*) *$`, 'gm'), ''],
  [/^ *[*【]+(?:开[头场]|中间|主体|结尾)[】*：:]+ *$/gm, ''],
  [/\n{3,}/g, '\n\n'],
  [/\*\*(.+?)\*\*/g, '$1'],
  [/^标题[：:].*\n+(?=正文)/, ''],
  [new RegExp(`^(?:(?:${greetings.join('|')})\\s*)+`), ''],
  [new RegExp(`(?:\\n+(?:${farewells.join('|')})[^\\n]*)+$`), ''],
  [/^(?:"([^"]*)"|“([^“”]*)”|「([^「」]*)」|『([^『』]*)』|‘([^‘’]*)’)$/, '$1$2$3$4$5'],
];

/**
 * The text that a model was asked for, without what it has written around it: greetings, marks, headings, remarks and
 * offers. What may be the text's own stays, and so does what the text that it was `given` has itself. Empty if there is
 * nothing else.
 */
export function plainAnswer(answer: string, given = ''): string {
  const [, fenced = answer] = /^ *```.*\n([\s\S]*?)^ *```/m.exec(answer) ?? [];
  return remarks.reduce(
    (text, [remark, left]) => (given.search(remark) < 0 ? text.replace(remark, left).trim() : text),
    fenced.trim(),
  );
}
