import './tabs.css';

export interface Tab<Value extends string = string> {
  value: Value;
  label: string;
  badge?: number;
  testId?: string;
}

export interface TabsProps<Value extends string = string> {
  value: Value;
  tabs: readonly Tab<Value>[];
  onChange: (value: Value) => void;
}

export function Tabs<Value extends string>({ value, tabs, onChange }: TabsProps<Value>) {
  return (
    <div role="tablist" className="cx-tab-list">
      {tabs.map(tab => (
        <button
          key={tab.value}
          type="button"
          role="tab"
          aria-selected={tab.value === value}
          data-testid={tab.testId}
          onClick={() => onChange(tab.value)}
        >
          {tab.label}
        </button>
      ))}
    </div>
  );
}
