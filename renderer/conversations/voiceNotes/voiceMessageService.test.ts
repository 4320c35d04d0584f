import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { fakeMicrophone } from '../../core/testing';
import { collectPlayers } from './collectPlayers';
import { createPlayback } from './playback';
import { createRecording, type RecordingState } from './recording';
import { VoiceMessageService } from './voiceMessageService';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

describe('a recording', () => {
  let microphone: ReturnType<typeof fakeMicrophone>;
  let recording: ReturnType<typeof createRecording>;

  beforeEach(() => {
    vi.useFakeTimers();
    vi.spyOn(console, 'error').mockReturnValue();
    microphone = fakeMicrophone();
    recording = createRecording();
  });

  it('tells its length and level, and holds the microphone only as long as it runs', async () => {
    const states: RecordingState[] = [];
    recording.subscribeToRecording(() => {
      throw new Error('a listener with a fault');
    });
    recording.subscribeToRecording((state) => states.push(state));
    microphone.loudness = 51;
    await recording.startRecording();
    expect(microphone.isOpen).toBe(true);
    microphone.recorder?.hand('begin, ');
    vi.advanceTimersByTime(200);
    expect(states.at(-1)).toMatchObject({ isRecording: true, duration: 0.2, currentMetering: 20 });

    const address = await recording.stopRecording();
    expect(address).toMatch(/^blob:/);
    expect(microphone.isOpen).toBe(false);
    expect(recording.getRecordingState()).toMatchObject({ isRecording: false, duration: 0 });
    const note = recording.getLastRecordedBlob();
    expect(await note?.text()).toBe('begin, end');
    expect(note?.type).toBe('audio/webm');
    expect(recording.getFileExtension()).toBe('.webm');
  });

  it('pauses', async () => {
    await recording.startRecording();
    recording.pauseRecording();
    vi.advanceTimersByTime(1000);
    expect(recording.getRecordingState()).toMatchObject({
      isRecording: false,
      isPaused: true,
      duration: 0,
    });
    recording.resumeRecording();
    vi.advanceTimersByTime(100);
    expect(recording.getRecordingState()).toMatchObject({ isRecording: true, isPaused: false });
  });

  it('starts once for all who ask at the same time', async () => {
    const grant = vi.spyOn(microphone, 'grant');
    await Promise.all([recording.startRecording(), recording.startRecording()]);
    expect(grant).toHaveBeenCalledOnce();
  });

  it('leaves the last one alone until another is finished or one is cancelled', async () => {
    await recording.startRecording();
    await recording.stopRecording();
    const first = recording.getLastRecordedBlob();
    await recording.startRecording();
    await recording.startRecording();
    expect(recording.getLastRecordedBlob()).toBe(first);
    await recording.cancelRecording();
    expect(recording.getLastRecordedBlob()).toBeUndefined();
    expect(microphone.isOpen).toBe(false);
  });

  it('closes a microphone that opens after it was cancelled', async () => {
    const start = recording.startRecording();
    const cancellation = recording.cancelRecording();
    await Promise.all([start, cancellation]);
    expect(microphone.isOpen).toBe(false);
    await expect(recording.stopRecording()).rejects.toThrow('No recording in progress');
  });

  it('keeps what was said until the microphone was unplugged', async () => {
    await recording.startRecording();
    microphone.recorder?.hand('hello');
    Object.assign(microphone.recorder ?? {}, { state: 'inactive' });
    await recording.stopRecording();
    expect(await recording.getLastRecordedBlob()?.text()).toBe('hello');
  });

  it('leaves no microphone open when nothing can be recorded', async () => {
    vi.stubGlobal('MediaRecorder', undefined);
    await expect(recording.startRecording()).rejects.toThrow();
    expect(microphone.isOpen).toBe(false);
  });
});

it('plays one address at a time, within bounds of volume and speed', async () => {
  const players = collectPlayers();
  const playback = createPlayback();
  playback.setVolume(0.5);
  await playback.startPlayback('blob:first');
  await playback.startPlayback('blob:second');
  const [first, second] = players;
  expect([first?.paused, second?.paused]).toEqual([true, false]);
  expect(playback.getPlaybackState()).toMatchObject({ isPlaying: true, filePath: 'blob:second' });

  playback.setVolume(1.5);
  playback.setPlaybackSpeed(3);
  playback.seekTo(4);
  expect(second).toMatchObject({ volume: 1, playbackRate: 2, currentTime: 4 });
  playback.setPlaybackSpeed(0.2);
  expect(second?.playbackRate).toBe(0.5);

  playback.pausePlayback();
  expect(playback.getPlaybackState()).toMatchObject({ isPlaying: false, isPaused: true });
  await playback.resumePlayback();
  first?.dispatchEvent(new Event('ended'));
  expect(playback.isPlaying()).toBe(true);
  second?.dispatchEvent(new Event('ended'));
  expect(playback.getPlaybackState()).toMatchObject({ isPlaying: false, filePath: null });
});

it('writes times', () => {
  expect(VoiceMessageService.getInstance().formatTime(65.7)).toBe('01:05');
});
