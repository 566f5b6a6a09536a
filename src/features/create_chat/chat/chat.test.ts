/*
 * Runs chat sessions against a fake platform, with the tests playing the backend: they read the
 * job documents that a sent turn leaves on the fake server, then finish or fail them by hand and
 * wait for the session to follow. A fresh platform is made before each test, while restart() puts
 * a new environment over the same one, so files and server documents outlast it. The later tests
 * call the functions for price, inputs, limits, state changes and suggestions directly, without a
 * session.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { appRegistry } from '@/app/features'
import { priceIn, priceListOf } from '@/credits/priceList'
import type { Engine } from '@/engine/engine'
import { AiChatSession } from '@/features/create_chat/chat/AiChatSession'
import { canRetry, changeChat, emptyChat, isBusy } from '@/features/create_chat/chat/chatState'
import { parseSuggestions } from '@/features/create_chat/chat/suggestions'
import { acceptWithinLimits, buildChatSteps, nameInputs, turnOrder } from '@/features/create_chat/chat/turn'
import { aiChatModule } from '@/features/create_chat/module'
import { errorPresenter } from '@/gui_widgets/popups/runWithBusyIndicator'
import { backgroundJobs } from '@/jobs/backgroundJobs'
import { textsOf } from '@/l10n/useTexts'
import type { WireMap } from '@/platform/cloud/wire'
import { fakePlatform } from '@/platform/fake/fakePlatform'

type TestPlatform = ReturnType<typeof fakePlatform<Record<never, never>>>
let platform: TestPlatform
/**
 * A function, since platform is replaced before each test and a stored server would belong to an
 * earlier one.
 */
const server = () => platform.cloud.server

/** The same device with the app opened anew. */
function restart(): void {
  // The engine is an empty object, so these tests can only take paths that call nothing on it.
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  appRegistry().add(aiChatModule)
}

beforeEach(async () => {
  platform = fakePlatform()
  restart()
  await platform.cloud.auth.signInAnonymously()
  // The document is named after the user's id, so signing in has to come first. The 1000 credits
  // leave ample room for turns at 15 each.
  server().documents.patch(`userCredit/${platform.cloud.auth.user.value!.uid}`, { pro_gift: 1000 })
  await platform.files.write('picked/1/me.jpg', 'me')
  await platform.files.write('picked/1/hat.png', 'hat')
  await platform.files.write('picked/1/clip.mp4', 'clip')
})

/**
 * Retries until the value is truthy, so a length of 0 or an undefined entry keeps it waiting, and
 * fails the test when vitest's time runs out.
 */
const until = (what: () => unknown) => vi.waitFor(() => expect(what()).toBeTruthy())
const textOf = async (path: string) => new TextDecoder().decode(await platform.files.read(path))
const picture = (name: string) => new Blob([name], { type: 'image/png' })
/**
 * The ids come in the order in which the fake server lists its paths. Tests that pick one by index
 * rely on that order.
 */
const jobIds = () =>
  server()
    .documents.paths()
    .filter((path) => path.startsWith('jobs/'))
    .map((path) => path.slice('jobs/'.length))
const requestOf = (id: string) => server().documents.read(`jobs/${id}`)!.metadata_in as WireMap

/**
 * Null starts a chat that has no project yet; a folder opens the chat kept there.
 */
async function open(folder: string | null = null): Promise<AiChatSession> {
  const session = new AiChatSession()
  await session.open(folder)
  return session
}

/**
 * The transcript already holds one agent message, the greeting, before anything is sent. That is
 * why tests skip it with slice(1).
 */
async function chatAboutMe(): Promise<AiChatSession> {
  const session = await open()
  await session.add([{ path: 'picked/1/me.jpg', seconds: 0 }])
  return session
}

/**
 * One line per message, with a mark on a failed one: "me: Make me older !".
 */
const saidBy = ({ state }: AiChatSession) =>
  state.value.messages.map(({ isAgent, text, failed }) => `${isAgent ? 'agent' : 'me'}: ${text}${failed ? ' !' : ''}`)
/**
 * Counts the greeting too, so 2 means that one turn was answered once.
 */
const repliesOf = (session: AiChatSession) => saidBy(session).filter((line) => line.startsWith('agent')).length

describe('a chat', () => {
  it('keeps nothing before its first photo, then copies it and leaves the original', async () => {
    const session = await open()
    expect(platform.files.list('projects')).toEqual([])
    await session.add([{ path: 'picked/1/me.jpg', seconds: 0 }])
    const { folder, sources } = session.state.value
    expect(sources).toEqual([`${folder}source_0.jpg`])
    expect(await textOf('picked/1/me.jpg')).toBe('me')
    expect(JSON.parse(await textOf(`${folder}config.json`))).toEqual({ feature: 'aiChatEdit', inputtypes: ['image'] })
  })

  it('answers a turn with its result, whatever kind of picture that is, and goes on from there', async () => {
    const session = await chatAboutMe()
    // The spaces around the wish are there to be trimmed, both in the prompt of the job and in the
    // transcript.
    await session.send('  Make me older ')
    const [first] = jobIds()
    expect(requestOf(first!)).toMatchObject({
      creditdata: 15,
      path_in_image: 'remote/image.jpg',
      steps: [{ engine: 'gemini', inputs: [{ source: 'user:image', role: 'image' }], prompt: 'Make me older' }],
    })
    // send() has resolved while the job is still open: it waits for the turn to be handed over,
    // not for its result.
    expect(isBusy(session.state.value)).toBe(true)
    server().finishJob(first!, picture('older'), 'webp')
    await until(() => session.state.value.outputs.length)
    const [output] = session.state.value.outputs
    // The file takes its extension from the kind that the job delivered, not from the jpg that
    // went in.
    expect(output).toMatch(/proc\/\d+\.webp$/)
    expect(saidBy(session).slice(1)).toEqual(['me: Make me older', `agent: ${textsOf('aichat').resultReady}`])
    // The output and the end of the busy state are awaited separately; the next send must not
    // start before both.
    await until(() => !isBusy(session.state.value))

    await session.add([{ path: 'picked/1/hat.png', seconds: 0 }])
    const { folder, attachments: waiting } = session.state.value
    // A second session on the same folder finds the attachment that was added but not sent, so it
    // has to come from the project and not from the first session's memory.
    expect((await open(folder)).state.value.attachments).toEqual(waiting)
    await session.send('Wear this hat')
    const { messages, attachments } = session.state.value
    // The second turn works on the latest result, not on the source, and the attachment follows
    // it. The first turn folder is 0, as is the first file in it.
    expect(messages.at(-1)!.imagePaths).toEqual([output, `${folder}chatinput/0/input_0.png`])
    expect(attachments).toEqual([])
  })

  it('takes changes back one by one, for nothing, down to the photo it began with', async () => {
    const session = await chatAboutMe()
    for (const [index, wish] of ['Older', 'Greyer'].entries()) {
      await session.send(wish)
      // Relies on the second job being listed after the first.
      server().finishJob(jobIds()[index]!, picture(wish), 'png')
      await until(() => session.state.value.outputs.length > index && !isBusy(session.state.value))
    }
    // Reads the content of the selected file, since a picture taken back may stand under a new
    // name.
    const shown = async () => textOf(session.state.value.outputs[session.state.value.selected]!)
    // Older and Greyer were made in this order, so the first undo shows Older again and the second
    // the source, whose content is "me".
    for (const [wish, seen] of [
      ['Undo that!', 'Older'],
      ['undo', 'me'],
    ] as const) {
      // An impatient second tap takes nothing more back.
      await Promise.all([session.send(wish), session.send(wish)])
      // The job count stays at 2, which shows that going back costs no job.
      expect([await shown(), jobIds().length, isBusy(session.state.value)]).toEqual([seen, 2, false])
    }
    // Each undo added an output of its own: two results and two steps back make 4. A third undo
    // finds nothing earlier and adds none.
    await session.send('undo')
    expect(session.state.value.outputs).toHaveLength(4)
    expect(saidBy(session).at(-1)).toBe(`agent: ${textsOf('aichat').nothingToTakeBack}`)
    expect((await open(session.state.value.folder)).state.value.outputs).toEqual(session.state.value.outputs)
    // Only a wish that is nothing but an undo goes back; this one names something in the picture
    // and becomes the third job.
    await session.send('Undo the sky')
    expect(jobIds()).toHaveLength(3)
  })

  it('finds a turn again that was under way when the app closed, and answers it once', async () => {
    const before = await chatAboutMe()
    await before.send('Make me older')
    const { folder } = before.state.value
    before.close()
    restart()
    const after = await open(folder)
    // Checked before restore() is called below: the chat shows itself busy from opening on.
    expect(isBusy(after.state.value)).toBe(true)
    await backgroundJobs().restore()
    server().finishJob(jobIds()[0]!, picture('older'), 'png')
    await until(() => after.state.value.outputs.length === 1)
    await until(() => backgroundJobs().jobs.length === 0)
    // The greeting and one answer. Reopening and notifying below gives the finished turn another
    // chance to be answered, and the transcript must stay the same.
    expect(repliesOf(after)).toBe(2)
    after.close()
    const again = await open(folder)
    backgroundJobs().notify()
    expect(saidBy(again)).toEqual(saidBy(after))
  })

  it('answers on opening what ended while it was closed', async () => {
    const session = await chatAboutMe()
    await session.send('Make me older')
    const { folder } = session.state.value
    session.close()
    server().finishJob(jobIds()[0]!, picture('older'), 'png')
    // With no session open the job stays in the list as completed. It leaves the list once a
    // reopened chat has answered it.
    await until(() => backgroundJobs().jobs[0]?.status === 'completed')
    const again = await open(folder)
    expect(saidBy(again).at(-1)).toBe(`agent: ${textsOf('aichat').resultReady}`)
    await until(() => backgroundJobs().jobs.length === 0)
    expect(repliesOf(again)).toBe(2)
  })

  it('lets a failed turn be tried again with what it had', async () => {
    const session = await chatAboutMe()
    await session.send('Make me older')
    server().documents.patch(`jobs/${jobIds()[0]}`, { status: 500 })
    await until(() => canRetry(session.state.value))
    // The wish is second to last, as the reply about the failure follows it.
    expect(saidBy(session).at(-2)).toBe('me: Make me older !')
    await session.retry()
    // The retry clears the mark and takes the failure reply away, so the turn reads as if asked
    // for the first time.
    expect(saidBy(session).slice(1)).toEqual(['me: Make me older'])
    // The failed job stays on the server with status 500, so the new one is found by its status 0
    // instead of its place in the list.
    const second = jobIds().find((id) => server().documents.read(`jobs/${id}`)!.status === 0)!
    expect(requestOf(second)).toMatchObject({ creditdata: 15, path_in_image: 'remote/image.jpg' })
    server().finishJob(second, picture('older'), 'png')
    await until(() => session.state.value.outputs.length === 1)
    expect(saidBy(session)).toHaveLength(3)
  })

  it('gives up a turn, which can be asked for again', async () => {
    const session = await chatAboutMe()
    await session.send('Make me older')
    await session.cancel()
    // Cancelling has to reach the job document as status 499, besides marking the turn as failed
    // in the chat.
    expect([server().documents.read(`jobs/${jobIds()[0]}`)!.status, saidBy(session).slice(1)]).toEqual([
      499,
      ['me: Make me older !', `agent: ${textsOf('io').processCancelled}`],
    ])
    await until(() => canRetry(session.state.value))
  })

  it('asks nobody to try again what cannot be made', async () => {
    const session = await chatAboutMe()
    await session.send('Add some sushi')
    // Unlike the 500 above, a 422 with this code offers no retry: the same words would fail again,
    // so the reply asks for others.
    server().documents.patch(`jobs/${jobIds()[0]}`, { status: 422, error_code: 'unknown_wish' })
    await until(() => saidBy(session).at(-1)?.includes('other words'))
    expect([canRetry(session.state.value), isBusy(session.state.value)]).toEqual([false, false])
  })

  it('keeps the words of a turn that never reached the backend', async () => {
    const session = await chatAboutMe()
    server().documents.patch(`userCredit/${platform.cloud.auth.user.value!.uid}`, { pro_gift: 0 })
    restart()
    // False stands for somebody who leaves the problem as it is. The turn then fails without a job
    // but keeps its words for a retry.
    errorPresenter().present = async () => false
    const poor = await open(session.state.value.folder)
    await poor.send('Make me older')
    expect(jobIds()).toEqual([])
    expect(saidBy(poor).at(-2)).toBe('me: Make me older !')
    expect(canRetry(poor.state.value)).toBe(true)
  })

  it('waits for somebody who first puts right what was missing', async () => {
    const session = await chatAboutMe()
    const credits = `userCredit/${platform.cloud.auth.user.value!.uid}`
    server().documents.patch(credits, { pro_gift: 0 })
    restart()
    const poor = await open(session.state.value.folder)
    // Plays somebody who tops up while the message is open. The notification and the pause of 20
    // ms give the session an occasion to take the turn for lost, as no job exists yet; it must
    // still be busy. True then lets the send go on.
    errorPresenter().present = async () => {
      backgroundJobs().notify()
      await new Promise((resolve) => setTimeout(resolve, 20))
      expect(isBusy(poor.state.value)).toBe(true)
      server().documents.patch(credits, { pro_gift: 1000 })
      return true
    }
    await poor.send('Make me older')
    // One job, and no failure reply after the wish.
    expect([jobIds().length, saidBy(poor).at(-1)]).toEqual([1, 'me: Make me older'])
  })

  it('sets a damaged transcript aside', async () => {
    const session = await chatAboutMe()
    const { folder } = session.state.value
    // Valid JSON of the wrong shape, a number where a text belongs, so parsing alone would not
    // notice it.
    await platform.files.write(`${folder}chat.json`, '{"messages":[{"text":5}]}')
    expect(saidBy(await open(folder))).toEqual([`agent: ${textsOf('aichat').greeting}`])
    // The old content is kept under a name with "damaged" in it, while the chat starts again from
    // its greeting.
    const aside = platform.files.list(folder!).find(({ path }) => path.includes('damaged'))
    expect(await textOf(aside!.path)).toContain('"text":5')
  })

  it('follows its project to another folder', async () => {
    const session = await chatAboutMe()
    await session.send('Make me older')
    server().finishJob(jobIds()[0]!, picture('older'), 'png')
    await until(() => session.state.value.outputs.length === 1 && !isBusy(session.state.value))
    const { folder } = session.state.value
    session.close()
    // Saved messages must not hold on to the old folder: after the move their paths have to start
    // with the new one. Opening also works without the closing slash.
    await platform.files.move(folder!, 'projects/Holiday/')
    const moved = await open('projects/Holiday')
    expect(moved.state.value.messages[1]!.imagePaths).toEqual(['projects/Holiday/source_0.jpg'])
  })

  it('numbers what is added after what was removed', async () => {
    const session = await chatAboutMe()
    await session.add([{ path: 'picked/1/hat.png', seconds: 0 }])
    await session.add([{ path: 'picked/1/clip.mp4', seconds: 8 }])
    const { folder, sources } = session.state.value
    await session.remove(sources[1]!)
    await session.add([{ path: 'picked/1/hat.png', seconds: 0 }])
    // Number 1 was removed, yet the next file gets 3, one more than the last number, 2. Filling
    // the gap would put the new file ahead of the video.
    expect(session.state.value.sources.map((path) => path.slice(folder!.length))).toEqual([
      'source_0.jpg',
      'source_2.mp4',
      'source_3.png',
    ])
    expect(JSON.parse(await textOf(`${folder}config.json`)).inputtypes).toEqual(['image', 'video', 'image'])
    // Lengths are kept by bare file name, without the folder, and pictures have none.
    expect(session.state.value.seconds).toEqual({ 'source_2.mp4': 8 })
  })
})

describe('a turn', () => {
  it('costs by its longest known video, else one price for pictures', () => {
    const seconds = { 'a.mp4': 5, 'b.mp4': 8.01 }
    const cost = (...inputs: string[]) => {
      const order = turnOrder(inputs, seconds)
      return order && priceIn(priceListOf([]), order)
    }
    // Without inputs there is no order, hence null. A video of unknown length costs the same 15 as
    // a picture. With two videos the 8.01 seconds of b.mp4 count, not the sum of both.
    expect([cost(), cost('a.png'), cost('unknown.mp4'), cost('a.mp4', 'x.png', 'b.mp4')]).toEqual([null, 15, 15, 161])
  })

  // Pictures come before videos whatever order they were given in, so c.jpg moves ahead of b.mp4.
  // The first of a kind has no number and the second gets a 2. With a video among the inputs the
  // engine is "omni", where the single photo above went to "gemini".
  it('names its inputs by kind and order', () => {
    expect(buildChatSteps('Dance', nameInputs(['a.png', 'b.mp4', 'c.jpg']))).toEqual([
      {
        engine: 'omni',
        inputs: [
          { source: 'user:image', role: 'refImage' },
          { source: 'user:image2', role: 'refImage' },
          { source: 'user:video', role: 'video' },
        ],
        prompt: 'Dance',
        outputs: [{}],
      },
    ])
  })

  it('takes three photos and three videos', () => {
    // Two photos are there already, so a.png is the third and b.png is left out. Both videos still
    // fit, and the accepted files keep their order.
    const chat = { ...emptyChat, sources: ['1.png', '2.png'] }
    expect(acceptWithinLimits(chat, ['a.mp4', 'a.png', 'b.png', 'b.mp4'])).toEqual(['a.mp4', 'a.png', 'b.mp4'])
  })

  it('is answered once, and a late result takes the place of a failure', () => {
    const turn = { isAgent: false, text: 'Hi', imagePaths: [], outputPath: 'p/1.png', failed: false }
    const asked = changeChat(emptyChat, { type: 'asked', turn })
    const failed = changeChat(asked, { type: 'failed', outputPath: 'p/1.png', reply: 'Sorry' })
    // The answer names p/1.jpg and the turn p/1.png: they match although the extensions differ,
    // because the kind of the result is not known when the turn is asked.
    const late = changeChat(failed, { type: 'answered', outputPath: 'p/1.jpg', reply: 'Here' })
    // A failure that comes after the answer changes nothing, while the answer before it replaced
    // the failure reply and cleared the mark.
    const twice = changeChat(late, { type: 'failed', outputPath: 'p/1.png', reply: 'Sorry' })
    expect(twice.messages.map(({ text, failed }) => [text, failed])).toEqual([
      ['Hi', false],
      ['Here', false],
    ])
  })
})

it('reads suggestions with a label and a prompt, and leaves the others out', () => {
  const suggestions = [
    { id: 'snow', label: 'Snow', prompt: ' Let it snow ' },
    { id: 'empty', label: {}, prompt: 'x' },
    { id: 'blank', label: 'Blank', prompt: ' ' },
    7,
  ]
  // A plain label is taken as English and the prompt is trimmed. An empty label, a blank prompt
  // and an entry that is no object each drop only their own entry.
  expect(parseSuggestions({ suggestions })).toEqual([{ id: 'snow', label: { en: 'Snow' }, prompt: 'Let it snow' }])
  // A missing list is an error that names the field, not an empty result.
  expect(() => parseSuggestions({})).toThrow('"suggestions"')
})
