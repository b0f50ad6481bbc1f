import { expect, test } from 'vitest';
import { announcementToMarkdown } from './announcementToMarkdown';

test.each([
  ['见[[link:https://a.example/x (1)|[新]教程]]。', '见[\\[新\\]教程](https://a.example/x%20%281%29)。'],
  ['[[link:https://a.example|教程[新]]]', '[教程\\[新\\]](https://a.example)'],
  ['[[copy:码]] [[copy:a``b]]', '`码` ``` a``b ```'],
  ['[[img:https://a.example/p.png]]', '![](https://a.example/p.png)'],
  ['[[link:javascript:alert(1)|点我]][[img:asset:///etc/passwd]]', '点我'],
])('%s', (content, markdown) => expect(announcementToMarkdown(content)).toBe(markdown));
