import type { Page } from 'playwright-core';
import type { Caller } from '../calls/caller';

export async function openMeetings({ main, texts }: Caller): Promise<void> {
  await main.getByRole('link', { name: texts.tabs.meetings, exact: true }).first().click();
  // The page of a meeting may still be there, with the same title.
  await main.getByRole('button', { name: texts.meetings.today, exact: true }).waitFor();
}

/** From the calendar. */
export async function openMeeting(person: Caller, title: string): Promise<void> {
  await openMeetings(person);
  await person.main.getByRole('main').getByText(title).click();
}

/** With the code of a meeting, or with its link. */
export async function joinByCode(person: Caller, code: string): Promise<Page> {
  await prepareByCode(person, code);
  return enter(person);
}

/** As far as the look in the mirror. */
export async function prepareByCode(person: Caller, code: string): Promise<void> {
  const { actions } = person.texts.meetings;
  await openMeetings(person);
  await person.press(person.main, actions.joinByCode);
  const dialog = person.main.getByRole('dialog');
  await dialog.getByRole('textbox').fill(code);
  await dialog.getByRole('button', { name: actions.join }).click();
  await person.main.getByText(person.texts.meetings.prejoin.spokenLanguage).waitFor();
}

/** From a look in the mirror into the meeting's own window. */
export async function enter(person: Caller): Promise<Page> {
  const { prejoin } = person.texts.meetings;
  await person.main.getByText(prejoin.spokenLanguage).waitFor();
  await person.press(person.main, prejoin.join);
  const room = await person.window('meetingWindow');
  await room.getByRole('button', { name: person.texts.call.hangUp }).waitFor();
  return room;
}

/** As its button does. A page that closes itself gets no time for a goodbye. */
export async function closeWindow({ main }: Caller): Promise<void> {
  await main.evaluate(() => Reflect.get(window, 'desktopApi').meetingWindow.close());
}
