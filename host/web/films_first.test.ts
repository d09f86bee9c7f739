/*
 * Checks when a playing film makes downloads wait, by telling FilmsFirst about players and streams
 * and reading turns.waitsFor after each step. Time is a fake clock, which performance.now() must
 * follow too, because silence and opening times are measured with it. Each test gets a new
 * FilmsFirst and a new line object, whose isKnownGone it flips directly.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { FilmsFirst } from "./films_first.ts";

const web = "http://films.example/a.mp4";
const stream = "http://127.0.0.1:4000/a";
const torrents = {};
let line: { isKnownGone: boolean };
let films: FilmsFirst;

beforeEach(() => {
  vi.useFakeTimers();
  line = { isKnownGone: false };
  // FilmsFirst keeps this very object, so a later change of isKnownGone is seen at its next look.
  films = new FilmsFirst(line);
});
afterEach(() => {
  films.close();
  vi.useRealTimers();
});

test("downloads wait for a film from the web only while it plays with too little in hand", () => {
  // tellPlayer looks before it returns, so each supply can be read at once without moving the
  // clock.
  const seen = (["short", "full", "short", "resting", "short"] as const).map((supply) => {
    films.tellPlayer("one", web, supply);
    return films.turns.waitsFor;
  });
  expect(seen).toEqual(["player", null, "player", null, "player"]);
  films.forgetPlayer("one");
  expect(films.turns.waitsFor).toBeNull();
});

test("a page that fell silent holds up nothing", () => {
  films.tellPlayer("one", web, "short");
  vi.advanceTimersByTime(15_000);
  expect(films.turns.waitsFor).toBe("player");
  // That makes 25 seconds of silence, past the 20 that are allowed. The repeated look drops the
  // player, as nobody tells anything here.
  vi.advanceTimersByTime(10_000);
  expect(films.turns.waitsFor).toBeNull();
});

test("without a line downloads wait for that, and afterwards for the film again", async () => {
  films.tellPlayer("one", web, "short");
  const free = vi.fn();
  const freed = films.turns.free().then(free);
  line.isKnownGone = true;
  // Nobody reports a change of the line. The look every 500 ms finds it.
  await vi.advanceTimersByTimeAsync(1000);
  expect(films.turns.waitsFor).toBe("connection");
  line.isKnownGone = false;
  await vi.advanceTimersByTimeAsync(1000);
  // The change from "connection" to "player" wakes free(), but its loop sees a reason still set
  // and waits again, hence no call yet.
  expect([films.turns.waitsFor, free.mock.calls.length]).toEqual(["player", 0]);
  films.tellPlayer("one", web, "full");
  await freed;
});

test("of a torrent its own process knows how much is there, and the player whether it is watched", () => {
  const tell = (address: string, isShort: boolean) => films.tellStream(torrents, { address, isShort });
  tell("", true);
  expect(films.turns.waitsFor).toBe("player");
  // The new address starts the opening time of 10 seconds, in which a stream counts as watched
  // without a player.
  tell(stream, true);
  expect(films.turns.waitsFor).toBe("player");
  films.tellPlayer("one", stream, "resting");
  expect(films.turns.waitsFor).toBeNull();
  films.tellPlayer("one", stream, "full");
  expect(films.turns.waitsFor).toBe("player");
  tell(stream, false);
  // For an address that is streamed, the player's "short" is passed over: the stream itself has
  // just said that it has enough.
  films.tellPlayer("one", stream, "short");
  expect(films.turns.waitsFor).toBeNull();
  tell(stream, true);
  films.forgetPlayer("one");
  // The address stayed the same, so the opening time still counts from its first telling and is
  // over after 11 seconds.
  vi.advanceTimersByTime(11_000);
  // The stream is kept for a while when its player has closed
  expect(films.turns.waitsFor).toBeNull();
  const end = films.receive(stream);
  // receive() does not look by itself; this telling makes the receiver count.
  tell(stream, true);
  expect(films.turns.waitsFor).toBe("player");
  end();
  films.tellStream(torrents, null);
  expect(films.turns.waitsFor).toBeNull();
});
