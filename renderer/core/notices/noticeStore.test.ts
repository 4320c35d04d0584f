import { expect, it } from 'vitest';
import { noticeStore, showErrorNotice, showNotice } from './noticeStore';

it('numbers the notices that follow each other, also those with the same text', () => {
  const shown = () => noticeStore.getState().aviso;
  showNotice('Guardado');
  expect(shown()).toEqual({ mensaje: 'Guardado', tipo: 'info', numero: 1 });
  showNotice('Guardado', 'success');
  expect(shown()).toEqual({ mensaje: 'Guardado', tipo: 'success', numero: 2 });
  noticeStore.getState().ocultar();
  expect(shown()).toBeNull();
  showErrorNotice('Sin conexión');
  expect(shown()).toEqual({ mensaje: 'Sin conexión', tipo: 'error', numero: 1 });
});
