import { Button } from '../controls/Button';
import { Badge } from '../status/Badge';
import { Specimen } from './Specimen';

const layouts = [
  'cx-row',
  'cx-row cx-near',
  'cx-row cx-apart',
  'cx-row cx-wrap',
  'cx-wrap',
  'cx-ends',
  'cx-column',
  'cx-stack',
  'cx-row cx-frame',
];
const texts = ['cx-title', 'cx-second', 'cx-note', 'cx-fine', 'cx-cut'];
const choices = ['首帧', '尾帧'];
const pictures = ['cx-cover', 'cx-contain'];

/** What an element looks like by its class alone. */
export function LayoutSpecimens() {
  return (
    <>
      {layouts.map(names => (
        <Specimen key={names} name={names}>
          <div className={`block ${names}`}>
            <Button size="sm">生成</Button>
            <Badge count={7} />
            <span>今天还可以签到一次</span>
          </div>
        </Specimen>
      ))}
      <Specimen name={texts.join(', ')}>
        {texts.map(name => (
          <p key={name} className={`block ${name}`}>
            任务完成后，结果会出现在画布上；关闭窗口不会中断，下次打开时会接着等待
          </p>
        ))}
      </Specimen>
      <Specimen name="cx-choice">
        {choices.map((choice, index) => (
          <button key={choice} type="button" className="cx-choice cx-frame" aria-pressed={index === 0}>
            {choice}
          </button>
        ))}
      </Specimen>
      <Specimen name={pictures.join(', ')}>
        {pictures.map(name => (
          <div key={name} style={{ width: 120, height: 48, background: 'var(--surface-3)' }}>
            <img className={name} src="/favicon.svg" alt="" />
          </div>
        ))}
      </Specimen>
    </>
  );
}
