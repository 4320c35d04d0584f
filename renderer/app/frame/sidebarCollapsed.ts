import { useState } from 'react';
import { storage } from '../../core/storage';

const KEY = 'tavio.sidebarCollapsed';

export function readSidebarCollapsed(): boolean {
  return storage.getItem(KEY) === '1';
}

/** Whether the sidebar is folded, also at the next start. */
export function useSidebarCollapsed(): [boolean, (isCollapsed: boolean) => void] {
  const [isCollapsed, setIsCollapsed] = useState(readSidebarCollapsed);
  const change = (value: boolean) => {
    setIsCollapsed(value);
    storage.setItem(KEY, value ? '1' : '0');
  };
  return [isCollapsed, change];
}
