import { Search } from 'lucide-react';
import { useState } from 'react';
import { ColorField } from '../color/ColorField';
import { Button } from '../controls/Button';
import { Pager } from '../controls/Pager';
import { Pagination } from '../controls/Pagination';
import { RenameField } from '../controls/RenameField';
import { SearchInput } from '../controls/SearchInput';
import { SeekLine } from '../controls/SeekLine';
import { Slider } from '../controls/Slider';
import { Tabs } from '../controls/Tabs';
import { CharCounter, TextArea } from '../controls/TextArea';
import { TextField } from '../controls/TextField';
import { Sortable, useSortableRow } from '../lists/Sortable';
import { type Column, Table } from '../lists/Table';
import { NumberField } from '../number/NumberField';
import { fieldPropsOf, useEditableValue } from '../number/useEditableValue';
import { Select } from '../overlays/Select';
import { Specimen } from './Specimen';

const models = [
  { value: 'group', label: '图片模型', header: true },
  { value: 'fast', label: '快速', triggerLabel: '快速 · 2 秒' },
  { value: 'fine', label: '精细' },
  { value: 'old', label: '旧版（停用）', disabled: true },
];

const shots = [
  { name: '雨后的老街', seconds: 5 },
  { name: '门口的猫', seconds: 12 },
];

const shotColumns: Column<(typeof shots)[number]>[] = [
  { title: '镜头', cell: ({ name }) => name },
  { title: '秒数', isAmount: true, cell: ({ seconds }) => seconds },
];

function WidthField() {
  const [width, setWidth] = useState(1920);
  const field = useEditableValue({
    displayValue: String(width),
    parse: text => (Number.isFinite(Number(text)) ? Number(text) : null),
    onPreview: setWidth,
    onCommit: () => {},
  });
  return <NumberField aria-label="宽" {...fieldPropsOf(field)} />;
}

function NameSpecimen() {
  const [name, setName] = useState('雨后的老街');
  const [isRenaming, setRenaming] = useState(false);
  return isRenaming ? (
    <RenameField name={name} aria-label="名称" onRename={setName} onClose={() => setRenaming(false)} />
  ) : (
    <Button variant="ghost" onClick={() => setRenaming(true)}>
      {name}
    </Button>
  );
}

function ShotRow({ id }: { id: string }) {
  const { row, handle } = useSortableRow(id);
  return (
    <li {...row}>
      <button type="button" {...handle}>
        {id}
      </button>
    </li>
  );
}

function SortableSpecimen() {
  const [ids, setIds] = useState(['远景', '中景', '特写']);
  const move = (id: string, overId: string) => {
    const others = ids.filter(other => other !== id);
    setIds(others.toSpliced(ids.indexOf(overId), 0, id));
  };
  return (
    <Sortable items={ids.map(id => ({ id }))} onMove={move}>
      <ul>
        {ids.map(id => (
          <ShotRow key={id} id={id} />
        ))}
      </ul>
    </Sortable>
  );
}

export function FieldSpecimens() {
  const [colour, setColour] = useState('7C8CF8');
  const [text, setText] = useState('雨后的老街');
  const [amount, setAmount] = useState(35);
  const [weight, setWeight] = useState(0.35);
  const [model, setModel] = useState<string>();
  const [tab, setTab] = useState('all');
  const [page, setPage] = useState(5);
  return (
    <>
      <Specimen name="TextField">
        <TextField value={text} onChange={setText} placeholder="项目名称" aria-label="项目名称" />
        <TextField
          value=""
          onChange={setText}
          placeholder="手机号"
          prefix="+86"
          suffix={<Search size={14} />}
        />
        <div className="block">
          <TextField value="12" onChange={setText} error="密码至少 8 位" type="password" aria-label="密码" />
        </div>
        <TextField value="停用" onChange={setText} disabled aria-label="停用" />
      </Specimen>
      <Specimen name="RenameField">
        <NameSpecimen />
      </Specimen>
      <Specimen name="Sortable">
        <SortableSpecimen />
      </Specimen>
      <Specimen name="TextArea, CharCounter">
        <TextArea value={text} onChange={setText} aria-label="提示词" />
        <CharCounter count={text.length} max={200} />
        <CharCounter count={212} max={200} />
      </Specimen>
      <Specimen name="NumberField, ColorField">
        <WidthField />
        <ColorField side="bottom" value={colour} onChange={setColour} />
      </Specimen>
      <Specimen name="SearchInput">
        <SearchInput value={text} onChange={setText} placeholder="搜索素材" />
        <SearchInput value="" onChange={setText} placeholder="搜索素材" size="sm" />
      </Specimen>
      <Specimen name="Select">
        <Select aria-label="模型" value={model} onChange={setModel} options={models} />
        <Select aria-label="小" size="sm" value={model} onChange={setModel} options={models} />
        <Select aria-label="空列表" value={undefined} onChange={setModel} options={[]} />
        <Select aria-label="停用" value="fine" onChange={setModel} options={models} disabled />
      </Specimen>
      <Specimen name="Slider">
        <Slider
          className="block"
          label="强度"
          help="数值越大，变化越明显"
          value={amount}
          min={0}
          max={100}
          step={5}
          onChange={setAmount}
          format={value => `${value}%`}
        />
        <Slider
          className="block"
          label="权重"
          value={weight}
          min={0}
          max={1}
          step={0.05}
          ticks={[0, 0.35, 1]}
          onChange={setWeight}
        />
        <Slider className="block" label="停用" value={40} min={0} max={100} onChange={setAmount} disabled />
      </Specimen>
      <Specimen name="SeekLine">
        <SeekLine aria-label="播放进度" max={100} defaultValue={50} />
      </Specimen>
      <Specimen name="Tabs">
        <Tabs
          value={tab}
          onChange={setTab}
          tabs={[
            { value: 'all', label: '全部' },
            { value: 'image', label: '图片', badge: 0 },
            { value: 'video', label: '视频', badge: 128 },
          ]}
        />
      </Specimen>
      <Specimen name="Pagination" wide>
        <Pagination page={page} total={200} pageSize={20} onChange={setPage} />
        <Pagination page={page} total={200} pageSize={20} onChange={setPage} compact />
        <Pagination page={1} total={0} pageSize={20} onChange={setPage} />
      </Specimen>
      <Specimen name="Pager" wide>
        <Pager page={page} total={200} pageSize={20} onPage={setPage} />
        <Pager
          worded
          page={page}
          total={200}
          pageSize={20}
          pageSizeOptions={[10, 20]}
          onPage={setPage}
          onPageSize={() => {}}
        />
        <Pager compact page={1} total={3} pageSize={20} onPage={setPage} />
      </Specimen>
      <Specimen name="Table" wide>
        <Table
          columns={shotColumns}
          rows={shots}
          keyOf={({ name }) => name}
          loading={false}
          emptyText="没有镜头"
        />
        <Table columns={shotColumns} keyOf={({ name }) => name} loading={false} emptyText="没有镜头" />
      </Specimen>
    </>
  );
}
