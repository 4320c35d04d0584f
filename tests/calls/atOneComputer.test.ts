import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, describe, expect, it, vi } from 'vitest';
import { startTestService, type TestService, type TestUser } from '../../service/testing';
import { areFree } from './areFree';
import { type Caller, PATIENCE, startCaller } from './caller';
import { openInPerson, talkInPerson } from './inPerson';

// A busy machine may need it; a fast one never waits for it.
vi.setConfig({ testTimeout: 180_000 });

let service: TestService;
let user: TestUser;
let ana: Caller;

beforeAll(async () => {
  // On a crowded computer a window takes its time to join.
  service = await startTestService({ absenceLimitMs: 60_000 });
  user = await service.signUp('ana', { preferred_language: 'es', voice_gender: 'female' });
  ana = await startCaller(service.origin, user, 'es');
});

afterEach(() => service.endCalls());

afterAll(async () => {
  await ana?.quit();
  await service?.close();
});

it('lets a person talk with the assistant', async () => {
  const { aiCall, tabs } = ana.texts;
  await ana.main.getByRole('link', { name: tabs.calls }).click();
  const panel = ana.main.getByRole('region', { name: aiCall.title });
  await panel.getByRole('button', { name: aiCall.call }).click();
  for (const speaker of [aiCall.tavio, aiCall.you]) {
    await panel.getByRole('listitem').filter({ hasText: speaker }).first().waitFor();
  }
  await ana.hears(ana.main, 100);
  await panel.getByRole('button', { name: aiCall.hangUp }).click();
  await panel.getByRole('button', { name: aiCall.call }).waitFor();
  await ana.hears(ana.main);
  await areFree(service, user);
});

describe('two people at one computer', () => {
  async function talk(): Promise<Page> {
    const screen = await openInPerson(ana);
    await talkInPerson(ana, screen);
    return screen;
  }

  async function isOver(): Promise<void> {
    await expect.poll(() => ana.hiddenWindows().length, PATIENCE).toBe(0);
    await areFree(service, user);
  }

  it('hear each other translated, each in their own headset', async () => {
    const { localTranslation } = ana.texts;
    const screen = await talk();
    const [one, two] = ana.hiddenWindows() as [Page, Page];
    await Promise.all([ana.hears(one, 100), ana.hears(two, 100)]);
    expect([await ana.hearsWith(one), await ana.hearsWith(two)]).toEqual([
      ['Fake Audio Output 1'],
      ['Fake Audio Output 2'],
    ]);

    await screen.getByRole('button', { name: localTranslation.muteParticipant }).first().click();
    await ana.hears(two);
    await ana.hears(one, 100);
    await ana.press(screen, localTranslation.unmuteParticipant);
    await ana.hears(two, 100);

    await ana.press(screen, localTranslation.stop);
    await isOver();
  });

  it('leave no microphone open when their window closes, or the person signs out', async () => {
    const screen = await talk();
    await screen.evaluate(() => window.close());
    await isOver();

    await talk();
    await ana.signOut();
    await isOver();
  });
});
