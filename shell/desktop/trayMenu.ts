import type { InterfaceDefinition } from 'dbus-native';
import type { TrayMenuEntry } from '../desktopShell';
import { type MessageBus, type TypedValue, typedRecord } from './messageBus';

const PATH = '/MenuBar';
const INTERFACE = 'com.canonical.dbusmenu';

/** The tray icon's menu, which the panel reads and draws. Its root has id 0, its entries 1 to n. */
export interface TrayMenu {
  readonly path: string;
  setEntries(entries: readonly TrayMenuEntry[]): void;
}

export function serveTrayMenu(bus: MessageBus): TrayMenu {
  let entries: readonly TrayMenuEntry[] = [];
  let revision = 1;

  bus.serve(
    PATH,
    defineMenu({
      entries: () => entries,
      revision: () => revision,
      press(id) {
        const entry = entries[id - 1];
        // Outside the panel's call, which would swallow a failure.
        if (entry && entry !== 'separator') setImmediate(entry.click);
      },
    }),
  );

  return {
    path: PATH,
    setEntries(next) {
      const isSame =
        JSON.stringify(next.map(entryProperties)) === JSON.stringify(entries.map(entryProperties));
      entries = next;
      if (isSame) return; // some panels close an open menu when told of a new one
      revision++;
      bus.emit(PATH, { interface: INTERFACE, member: 'LayoutUpdated' }, 'ui', revision, 0);
    },
  };
}

type Properties = [name: string, value: TypedValue][];
type MenuNode = [id: number, properties: Properties, children: TypedValue[]];

/** The menu from the node `id` on; a depth of 0 leaves out the children, -1 stands for all. */
function menuLayout(entries: readonly TrayMenuEntry[], id: number, depth: number): MenuNode {
  const children = id === 0 && depth !== 0 ? entries.map((_, index) => index + 1) : [];
  return [
    id,
    menuProperties(entries, id),
    children.map((child) => ['(ia{sv}av)', menuLayout(entries, child, 0)]),
  ];
}

function menuProperties(entries: readonly TrayMenuEntry[], id: number): Properties {
  if (id === 0) return typedRecord({ 'children-display': ['s', 'submenu'] });
  const entry = entries[id - 1];
  return entry ? entryProperties(entry) : [];
}

function entryProperties(entry: TrayMenuEntry): Properties {
  if (entry === 'separator') return typedRecord({ type: ['s', 'separator'] });
  // A single underscore would mark the letter after it as the entry's key.
  return typedRecord({ label: ['s', entry.label.replaceAll('_', '__')] });
}

function defineMenu(menu: {
  entries(): readonly TrayMenuEntry[];
  revision(): number;
  press(id: number): void;
}): InterfaceDefinition {
  const take = (id: number, event: string) => {
    if (event === 'clicked') menu.press(id);
  };
  const existing = (ids: readonly number[]) =>
    ids.length > 0 ? ids : [0, ...menu.entries().map((_, index) => index + 1)];

  return {
    name: INTERFACE,
    properties: {
      Version: { type: 'u', access: 'read', value: 3 },
      Status: { type: 's', access: 'read', value: 'normal' },
      TextDirection: { type: 's', access: 'read', value: 'ltr' },
      IconThemePath: { type: 'as', access: 'read', value: [] },
    },
    signals: {
      LayoutUpdated: { args: { revision: 'u', parent: 'i' } },
      ItemsPropertiesUpdated: { args: { updated: 'a(ia{sv})', removed: 'a(ias)' } },
    },
    methods: {
      GetLayout: {
        in: { id: 'i', depth: 'i', names: 'as' },
        out: { revision: 'u', layout: '(ia{sv}av)' },
        handler: ({ id, depth }: { id: number; depth: number }) => ({
          revision: menu.revision(),
          layout: menuLayout(menu.entries(), id, depth),
        }),
      },
      GetGroupProperties: {
        in: { ids: 'ai', names: 'as' },
        out: { properties: 'a(ia{sv})' },
        handler: ({ ids }: { ids: number[] }) =>
          existing(ids).map((id) => [id, menuProperties(menu.entries(), id)]),
      },
      GetProperty: {
        in: { id: 'i', name: 's' },
        out: { value: 'v' },
        handler: ({ id, name }: { id: number; name: string }) =>
          new Map(menuProperties(menu.entries(), id)).get(name) ?? ['s', ''],
      },
      Event: {
        in: { id: 'i', event: 's', data: 'v', time: 'u' },
        handler: ({ id, event }: { id: number; event: string }) => take(id, event),
      },
      EventGroup: {
        in: { events: 'a(isvu)' },
        out: { unknownIds: 'ai' },
        handler: ({ events }: { events: [id: number, event: string][] }) => {
          for (const [id, event] of events) take(id, event);
          return [];
        },
      },
      AboutToShow: { in: { id: 'i' }, out: { needsUpdate: 'b' }, handler: () => false },
      AboutToShowGroup: {
        in: { ids: 'ai' },
        out: { updatesNeeded: 'ai', unknownIds: 'ai' },
        handler: () => ({ updatesNeeded: [], unknownIds: [] }),
      },
    },
  };
}
