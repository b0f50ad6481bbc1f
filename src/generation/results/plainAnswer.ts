/** What a model says that it has done, what it calls its text, and how it agrees. */
const done = '(?:改[写成为]|润色|优化|调整|修改|增强|精简|扩写|整理|撰写|创作|编写|生成)';
const kind = '(?:文案|口播稿|脚本|歌词|歌曲?名|标题|提示词|描述|故事|正文|文字|文本|内容|版本|清单|结果)';
const yes = '(?:好[的嘞]|当然(?:可以)?|没问题|收到|Sure|Certainly|Of course)[，,！!。～]';

/** What a greeting consists of. The first line of a text may have two of these, but hardly three. */
const greetings = [
  new RegExp(`^${yes}`),
  /(?:以下|下面|这)(?:就?是|为)|如下|^Here|[,.!] Here/,
  /您|[为给帮据]你|your/,
  new RegExp(`${done}|口播|画风|rewrit|polish|revis`),
  new RegExp(`(?:${kind}(?:如下)?|script|text|version|lyrics)(?!\\p{L})`, 'u'),
];
/** What only names the text that follows: 改写后的口播文案, 《雨巷》. */
const label = new RegExp(
  `^(?:${yes}|(?:(?:以下|下面|这)是)?(?:${done}后?的?|口播|短视频|[修生]图|画风|人物|形象|动作|音乐)*${kind}(?:如下)?|${done}(?:后|如下)|《[^》]+》)$`,
);

/** A good wish or an offer to whoever has asked has all of these. */
const farewells = [
  /如[果有需]|若|需要|希望|Let me know|Would you like|Feel free/,
  new RegExp(
    `${done}(?:[^\\p{L}]|[或和请的成得]|$)|(?:语气|风格|长度|篇幅|细节|节奏|韵脚|文案|脚本|歌词|提示词|版本|[一这]版)|改[得动]|chang|adjust|tone`,
    'u',
  ),
  /您|告诉我|随时|我(?:可以|来|再|帮)|帮[到助]你| me|Feel free/,
];
/** A script speaks to its audience, and a story lets somebody speak. */
const isOfText = /[“”"「]|评论|留言|私信|关注|点赞|收藏|下期|联系|咨询|预约|下单|到店/;
const isCount = /^(?:[（(](?:共|约)|[（(]?(?:以上|全文|全篇|总?字数|时长)).*\d+ *(?:个?字|秒|分钟)/;

/** From here on the model explains what it has written. */
const notes = new RegExp(
  [
    `^[#*【 ]*${done}(?:说明|思路|亮点|要点)[】*：: ]*$`,
    '^[#*【 ]+(?:说明|备注)[】*：: ]+$',
    '^ *-{3,}[^\\p{L}]{0,9}(?:说明|备注|小贴士)',
  ].join('|'),
  'mu',
);
const headings = /^ *(?:#{1,6} .*|【?(?:开[头场]|引入|中[间段]|主体|结[尾语]|收尾)(?:（.*）)?】?[：:]?) *$/gm;

const quotes = ['""', "''", '“”', '‘’', '「」', '『』', '《》', '()', '（）', '[]', '【】'];

function withoutNotes(text: string): string {
  const start = text.search(notes);
  return start > 0 ? text.slice(0, start) : text;
}

function withoutGreeting(text: string): string {
  for (let left = text; ; ) {
    const [begun = '', head = ''] = /^【?([^\n：:】]{1,80})[\n：:】][：:\s]*/.exec(left) ?? [];
    if (!label.test(head) && greetings.filter(sign => sign.test(head)).length < 3) return left;
    left = left.slice(begun.length);
  }
}

function withoutFarewell(text: string): string {
  for (let left = text; ; ) {
    const end = left.lastIndexOf('\n');
    const last = left.slice(end + 1);
    const isFarewell = farewells.every(sign => sign.test(last)) && !isOfText.test(last);
    if (end < 0 || !(isFarewell || isCount.test(last) || /^希望您会?喜欢/.test(last))) return left;
    left = left.slice(0, end).trimEnd();
  }
}

/** Takes off the quotes around a whole text, and none that only meet at its ends: “甲”和“乙”. */
function withoutQuotes(text: string): string {
  const pair = quotes.find(([open = '', close = '']) => text.startsWith(open) && text.endsWith(close));
  const inside = text.slice(1, -1);
  return !pair || text.length < 2 || [...pair].some(mark => inside.includes(mark)) ? text : inside.trim();
}

const steps: ((text: string) => string)[] = [
  text => /^ *```.*\n([\s\S]*?)^ *```/m.exec(text)?.[1] ?? text.replace(/```(?:\w*$)?/gm, ''),
  withoutNotes,
  text => text.replace(/^ *-{3,} *$/gm, ''),
  text => text.replace(/\*\*(.+?)\*\*/g, '$1'),
  text => text.replace(/^ *> ?/gm, ''),
  text => text.trim().replace(/^【?标题[】：:].*\n+(?=【?正文)/, ''),
  withoutGreeting,
  text => text.replace(headings, '').trim() || text,
  withoutFarewell,
  withoutQuotes,
  text => text.replace(/\n{3,}/g, '\n\n'),
];

/**
 * The text that a model was asked for, without what it has written around it: greetings, marks, headings, remarks and
 * offers. Where the text that it was `given` has such things itself, they stay. Empty if there is nothing else.
 */
export function plainAnswer(answer: string, given = ''): string {
  const own = given.trim();
  return steps.reduce((text, step) => (step(own) === own ? step(text) : text), answer.trim());
}
