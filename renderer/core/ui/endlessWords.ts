import { createElement, Fragment, type ReactNode } from 'react';

/** 500 letters are more than any language needs. Only at these blanks the engine begins anew. */
const ENDLESS_WORD = /([^ \n\t]{500})/u;
const BREAK = createElement('wbr');

/** Two empty lines part a text as much as a thousand. */
const EMPTY_LINES = /\n(?:[^\S\n]*\n){3,}/g;

/**
 * A text of somebody else, as a page can show it. Where letters lean on each other, the engine's time
 * to break one word grows with the square of its length: a single message could stop the window for
 * minutes. So an endless word also breaks at places that are set here, which copying leaves out.
 */
export function breakable(text: string): ReactNode {
  const shown = text.replace(EMPTY_LINES, '\n\n\n');
  const pieces = shown.split(ENDLESS_WORD).filter(Boolean);
  if (pieces.length < 2) return shown;
  return createElement(Fragment, null, ...pieces.flatMap((piece) => [piece, BREAK]));
}
