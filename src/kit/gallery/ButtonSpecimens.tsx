/*
 * Draws the kit's buttons, switches, checkboxes, choosers and chips side by side in their variants
 * and states, so that they can be looked at and tried by hand. Four pieces of local state feed the
 * live controls, and several controls share one, so that a change in one specimen shows in others.
 * The remaining handlers do nothing, and all choices are gone after a remount.
 */
import { Copy, Plus, Settings, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { Button, type ButtonProps } from '../controls/Button';
import { Checkbox } from '../controls/Checkbox';
import { Chip } from '../controls/Chip';
import { HubChips } from '../controls/HubChips';
import { IconButton } from '../controls/IconButton';
import { RadioGroup } from '../controls/RadioGroup';
import { SegmentedControl } from '../controls/SegmentedControl';
import { ShutterButton } from '../controls/ShutterButton';
import { Switch } from '../controls/Switch';
import { TogglePill } from '../controls/TogglePill';
import { Specimen } from './Specimen';

/**
 * The Button specimen goes through this list twice, once enabled and once disabled, so an entry
 * added here appears in both rows. The type rejects a variant that Button doesn't know, but
 * doesn't notice one that is left out of the list.
 */
const variants: NonNullable<ButtonProps['variant']>[] = ['primary', 'secondary', 'ghost', 'danger', 'rec'];
/**
 * Each entry serves as value and label alike. One segmented control adds a disabled 21:9 of its
 * own, which the other choosers don't offer.
 */
const ratios = ['16:9', '1:1', '9:16'] as const;

export function ButtonSpecimens() {
  // The first switch shows this value and the second its opposite, negating what it reports:
  // turning the second on sets this to false and turns the first off. The selectable chip follows
  // it too.
  const [isOn, setOn] = useState(true);
  // Starts as `mixed` to show the third state of the first checkbox. The others have a fixed
  // `checked`, so what they report can only show in the first one.
  const [checked, setChecked] = useState<boolean | 'mixed'>('mixed');
  // Shared by the radio group, both segmented controls, the pills and the hub chips: choosing 1:1
  // in one selects it in the rest.
  const [ratio, setRatio] = useState<string>('16:9');
  // The large shutter button flips this, and the first one shows it through `fired`, so both looks
  // can be compared.
  const [isFired, setFired] = useState(false);
  return (
    <>
      <Specimen name="Button" wide>
        {variants.map(variant => (
          <Button key={variant} variant={variant}>
            {variant}
          </Button>
        ))}
        <Button iconLeft={<Plus />}>新建项目</Button>
        <Button variant="secondary" size="sm" iconLeft={<Copy />}>
          复制
        </Button>
        <Button size="lg">开始创作</Button>
        <Button loading>生成中</Button>
        {variants.map(variant => (
          <Button key={variant} variant={variant} disabled>
            {variant}
          </Button>
        ))}
      </Specimen>
      <Specimen name="IconButton">
        <IconButton label="设置" size="sm">
          <Settings />
        </IconButton>
        <IconButton label="设置">
          <Settings />
        </IconButton>
        <IconButton label="设置" size="lg">
          <Settings />
        </IconButton>
        <IconButton label="设置" active>
          <Settings />
        </IconButton>
        <IconButton label="删除" disabled>
          <Trash2 />
        </IconButton>
      </Specimen>
      <Specimen name="Switch">
        <Switch checked={isOn} onChange={setOn} ariaLabel="开关" />
        <Switch checked={!isOn} onChange={next => setOn(!next)} label="自动保存" />
        <Switch checked disabled onChange={setOn} ariaLabel="停用" />
      </Specimen>
      <Specimen name="Checkbox">
        <Checkbox checked={checked} onChange={setChecked} label="全选" />
        <Checkbox checked onChange={setChecked} label="已选" />
        <Checkbox checked={false} onChange={setChecked} label="未选" />
        <Checkbox checked disabled onChange={setChecked} label="停用" />
      </Specimen>
      <Specimen name="RadioGroup">
        <RadioGroup
          aria-label="比例（单选）"
          value={ratio}
          onChange={setRatio}
          options={ratios.map(value => ({ value, label: value }))}
        />
      </Specimen>
      <Specimen name="SegmentedControl">
        <SegmentedControl
          aria-label="画幅"
          value={ratio}
          onChange={setRatio}
          options={[
            ...ratios.map(value => ({ value, label: value })),
            { value: '21:9', label: '21:9', disabled: true },
          ]}
        />
        <SegmentedControl
          size="sm"
          aria-label="比例（小）"
          value={ratio}
          onChange={setRatio}
          options={ratios.map(value => ({ value, label: value }))}
        />
      </Specimen>
      <Specimen name="TogglePill">
        {ratios.map(value => (
          <TogglePill key={value} active={value === ratio} onClick={() => setRatio(value)}>
            {value}
          </TogglePill>
        ))}
      </Specimen>
      <Specimen name="HubChips">
        <HubChips items={ratios.map(id => ({ id, label: id }))} value={ratio} onChange={setRatio} />
      </Specimen>
      <Specimen name="Chip">
        <Chip selected={isOn} onSelect={() => setOn(!isOn)}>
          人像
        </Chip>
        <Chip onRemove={() => {}}>夜景</Chip>
        <Chip tone="brand">推荐</Chip>
        <Chip disabled onSelect={() => {}} onRemove={() => {}}>
          停用
        </Chip>
      </Specimen>
      <Specimen name="ShutterButton" wide>
        <ShutterButton price={12} fired={isFired} title="生成" onFire={() => {}} />
        <ShutterButton size="lg" price="3.5 额度" onFire={() => setFired(!isFired)} />
        <ShutterButton price={12} statusClassName="warn" onFire={() => {}} />
        <ShutterButton price={12} statusClassName="blocked" onFire={() => {}} />
        <ShutterButton onFire={() => {}} disabled />
      </Specimen>
    </>
  );
}
