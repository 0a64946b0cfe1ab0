/*
 * Fills an empty database with demo companies, departments and people. Everything hangs on ids
 * given out on the way: a company comes before its departments, an account before its staff entry,
 * and heads are set once their staff entries exist. Two maps translate the names and mobile
 * endings of the tables into those ids. On request `crowd` adds many more people to the first
 * company, computed from a running index, so that each run gives the same ones.
 */
import type { Service } from '../frame.ts'
import type { People } from './directory.ts'
import { hashPassword } from './password.ts'
import type { CompanyRole } from './rights.ts'

/**
 * Shared by all seeded accounts, those of `crowd` included.
 */
export const DEMO_PASSWORD = 'velqa-demo'

/** Departments: name, name of the one above, mobile ending of the head. */
const DEPARTMENTS: [name: string, above: string, head: number][] = [
  ['总经办', '', 1],
  ['研发中心', '', 2],
  ['软件开发部', '研发中心', 11],
  ['测试部', '研发中心', 15],
  ['产品设计部', '', 17],
  ['市场销售部', '', 20],
  ['华东大区', '市场销售部', 21],
  ['客户服务部', '', 25],
  ['人力资源部', '', 5],
  ['财务行政部', '', 28],
]

/** People: ending of the mobile number, name, sex, department, post, role, joined, born. */
const PEOPLE: [number, string, 1 | 2, string, string, CompanyRole, string, string][] = [
  [1, '周明远', 1, '总经办', '总经理', 'owner', '2016-03-01', '1979-05-18'],
  [2, '林晓峰', 1, '研发中心', '研发总监', 'staff', '2016-09-12', '1984-11-02'],
  [3, '陈思雨', 2, '研发中心', '系统架构师', 'staff', '2019-07-08', '1992-04-27'],
  [4, '王子轩', 1, '研发中心', '算法工程师', 'staff', '2021-03-15', '1995-08-09'],
  [5, '赵雅婷', 2, '人力资源部', '人事经理', 'personnel', '2017-05-22', '1987-01-30'],
  [6, '孙博文', 1, '产品设计部', '产品顾问', 'staff', '2020-10-19', '1986-12-12'],
  [10, '何静怡', 2, '总经办', '总经理助理', 'admin', '2018-04-16', '1990-06-21'],
  [11, '刘浩然', 1, '软件开发部', '开发经理', 'staff', '2017-08-07', '1988-03-14'],
  [12, '黄诗涵', 2, '软件开发部', '前端工程师', 'staff', '2020-06-01', '1994-09-25'],
  [13, '吴俊杰', 1, '软件开发部', '后端工程师', 'staff', '2021-07-12', '1996-02-17'],
  [14, '徐梓萱', 2, '软件开发部', '前端工程师', 'staff', '2023-07-03', '2000-10-05'],
  [15, '马文博', 1, '测试部', '测试经理', 'staff', '2018-11-26', '1989-07-08'],
  [16, '郭欣怡', 2, '测试部', '测试工程师', 'staff', '2022-02-21', '1997-12-01'],
  [17, '高若曦', 2, '产品设计部', '产品总监', 'staff', '2017-02-13', '1986-08-23'],
  [18, '罗一鸣', 1, '产品设计部', '产品经理', 'staff', '2021-09-06', '1993-05-11'],
  [19, '梁雨桐', 2, '产品设计部', '界面设计师', 'staff', '2022-08-15', '1998-03-29'],
  [20, '宋志强', 1, '市场销售部', '销售总监', 'staff', '2016-11-14', '1982-10-16'],
  [21, '郑凯文', 1, '华东大区', '大区经理', 'staff', '2018-06-25', '1988-01-07'],
  [22, '谢佳琪', 2, '华东大区', '客户经理', 'staff', '2020-03-30', '1994-11-19'],
  [23, '韩冬阳', 1, '华东大区', '客户经理', 'staff', '2022-05-09', '1995-12-22'],
  [24, '唐语嫣', 2, '市场销售部', '市场专员', 'staff', '2023-03-20', '1999-07-15'],
  [25, '冯建国', 1, '客户服务部', '客服主管', 'staff', '2017-10-09', '1981-09-03'],
  [26, '董晓燕', 2, '客户服务部', '客服专员', 'staff', '2021-11-01', '1996-04-04'],
  [27, '萧逸辰', 1, '客户服务部', '实施工程师', 'staff', '2022-09-19', '1995-06-28'],
  [28, '程丽华', 2, '财务行政部', '财务经理', 'staff', '2016-05-16', '1983-02-26'],
  [29, '曹雪莹', 2, '财务行政部', '会计', 'staff', '2019-12-02', '1991-10-31'],
  [30, '袁立新', 1, '财务行政部', '行政主管', 'staff', '2018-08-20', '1985-05-05'],
  [31, '邓紫薇', 2, '人力资源部', '招聘专员', 'personnel', '2022-07-04', '1997-08-18'],
  [32, '许嘉豪', 1, '人力资源部', '薪酬专员', 'personnel', '2021-04-26', '1993-01-13'],
]

/**
 * Ending 3 gives 13800000003 and ending 1000 gives 13800001000, so the ending also finds a person
 * again.
 */
const mobileOf = (ending: number) => String(13_800_000_000 + ending)

/** The first who sign in, as far as they still work somewhere: they find something of everything. */
export const peopleToSignInAs = (people: People) =>
  [1, 2, 3, 4, 5, 6].flatMap((ending) => {
    // Who has no account or no staff entry in his current company becomes an empty list, which
    // `flatMap` drops.
    const account = people.accountByMobile(mobileOf(ending))
    return (account && people.staffOf(account.staff_account_id, account.customer_id)) ?? []
  })

/** Fills an empty service with a company to work in, others to join, and the people to sign in as. */
export function seedPeople(service: Service, people: People, size = PEOPLE.length) {
  // A single account is enough to leave the database alone, so calling this at each start adds
  // nothing twice.
  if (service.db.prepare('SELECT 1 FROM accounts').get()) return
  // All or nothing: if a step failed halfway, the accounts left behind would keep the check above
  // from ever filling in the rest.
  service.transact(() => {
    // Hashed once and shared, as hashing anew for each of perhaps thousands of people would take
    // long.
    const password = hashPassword(DEMO_PASSWORD)
    // Without a company the 0 stays, which means that he is in none. Ending 3 gets the chat number
    // vq100003.
    const person = (ending: number, real_name: string, sex: 1 | 2, birthday: string, customer_id = 0) =>
      people.addAccount({
        mobile: mobileOf(ending),
        real_name,
        sex,
        birthday,
        customer_id,
        password,
        chat_no: `vq${100_000 + ending}`,
      })

    const main = people.addCompany({ customer_name: '松涛智能科技有限公司', identify_code: 'ST2016' })
    // The top department carries the name of the company, and its parent 0 means that nothing is
    // above it.
    const root = people.addDepartment({
      customer_id: main,
      parent_id: 0,
      depart_name: '松涛智能科技有限公司',
    })
    // The empty name stands for the top, so departments with nothing given above them land
    // directly below it.
    const departments = new Map([['', root]])
    // The one above must come earlier in the table, or its id isn't in the map yet: 研发中心 is added
    // before 软件开发部. The place in the table is also the order shown.
    DEPARTMENTS.forEach(([depart_name, above], sort) =>
      departments.set(
        depart_name,
        people.addDepartment({ customer_id: main, parent_id: departments.get(above)!, depart_name, sort }),
      ),
    )

    // From the mobile ending to the `staff_id`, needed for the heads below.
    const staff = new Map<number, number>()
    // The account is made while its staff entry is being put together, as the entry needs the
    // account's id.
    for (const [ending, name, sex, department, post_name, role, entry_date, birthday] of PEOPLE)
      staff.set(
        ending,
        people.addStaff({
          staff_account_id: person(ending, name, sex, birthday, main),
          customer_id: main,
          depart_id: departments.get(department)!,
          post_id: people.post(main, post_name),
          role,
          entry_date,
        }),
      )
    // Comes after the loop over people, because a head is given by a `staff_id`: 11 for 软件开发部
    // becomes that of 刘浩然.
    for (const [name, , head] of DEPARTMENTS) people.setHead(departments.get(name)!, staff.get(head)!)
    people.setHead(root, staff.get(1)!)

    const second = people.addCompany({ customer_name: '晴川文化传播有限公司', identify_code: 'QC2020' })
    const office = people.addDepartment({
      customer_id: second,
      parent_id: 0,
      depart_name: '晴川文化传播有限公司',
    })
    const studio = people.addDepartment({ customer_id: second, parent_id: office, depart_name: '创意工作室' })
    // Adds somebody to the second company; the account may be new or already work elsewhere.
    const inSecond = (
      staff_account_id: number,
      depart_id: number,
      post_name: string,
      role: CompanyRole,
      entry_date: string,
    ) =>
      people.addStaff({
        staff_account_id,
        customer_id: second,
        depart_id,
        post_id: people.post(second, post_name),
        role,
        entry_date,
      })
    people.setHead(
      office,
      inSecond(person(41, '沈清秋', 2, '1985-09-09', second), office, '创始人', 'owner', '2020-01-06'),
    )
    // Person 6 gets no second account but a second staff entry, which makes him the one who works
    // in two companies.
    const guest = people.accountByMobile(mobileOf(6))!.staff_account_id
    people.setHead(studio, inSecond(guest, studio, '创意总监', 'staff', '2020-05-11'))
    inSecond(person(42, '江疏影', 2, '1996-03-21', second), studio, '插画师', 'staff', '2021-08-30')

    // These three have no departments or people; they are there to be joined, two of them openly
    // and one with a code.
    people.addCompany({ customer_name: '远帆物流有限公司', identify_code: 'YF2018', joining: 'open' })
    people.addCompany({ customer_name: '山茶食品有限公司', identify_code: 'SC2019', joining: 'open' })
    people.addCompany({ customer_name: '北屿设计事务所', identify_code: 'BY2022', joining: 'code' })
    // Has an account but no company, for trying what somebody sees before he joins one.
    person(7, '顾南星', 2, '1998-11-11')

    // `size` counts the 29 people of the table, so 529 adds 500 more, and the default adds none.
    // Those of the second company and person 7 don't count.
    crowd(people, main, root, person, size - PEOPLE.length)
  })
}

const FAMILY = '赵钱孙李周吴郑王冯陈褚卫蒋沈韩杨朱秦许何吕施张孔曹严华金魏陶姜谢邹苏潘葛范彭鲁韦马苗方任袁柳'
const GIVEN = '伟芳娜敏静丽强磊军洋勇艳杰娟涛明超秀霞平刚桂英华慧建红玲梅鑫波宇浩凯健俊帆雪琳晨阳嘉怡宁安然'
const POSTS = ['专员', '工程师', '主管', '顾问', '技术员', '助理']

/** A company of any size for trying how lists behave: `count` more people in up to 300 departments, two levels deep. */
function crowd(
  people: People,
  customer_id: number,
  root: number,
  person: (ending: number, name: string, sex: 1 | 2, birthday: string, customer_id: number) => number,
  count: number,
) {
  // Also covers a `size` smaller than the table, which gives a negative count.
  if (count <= 0) return
  const plants: number[] = []
  // One department for every ten people, rounded up: 25 people get 3 and 500 get 50. From 2,900 on
  // it stays at 290, which makes 300 with the ten of the table.
  const length = Math.min(300 - DEPARTMENTS.length, Math.ceil(count / 10))
  const departments = Array.from({ length }, (_, i) => {
    // Every tenth is a division below the top and the nine after it are its groups: 0 is 第1事业部, 1
    // to 9 are its groups, and 10 is 第2事业部.
    const plant = i % 10 === 0
    const depart_name = plant ? `第${i / 10 + 1}事业部` : `第${Math.floor(i / 10) + 1}事业部${i % 10}组`
    // The first one is a division, so a group finds one above it.
    const parent_id = plant ? root : plants.at(-1)!
    // Starting at 100 puts them behind the departments of the table, which have 0 to 9.
    const id = people.addDepartment({ customer_id, parent_id, depart_name, sort: 100 + i })
    if (plant) plants.push(id)
    return id
  })
  for (let i = 0; i < count; i++) {
    // The family name changes with each person and the first given character after each round of
    // family names. Every third person has no second one: 0 is 赵伟, 1 is 钱伟磊.
    const name =
      FAMILY[i % FAMILY.length]! +
      GIVEN[Math.floor(i / FAMILY.length) % GIVEN.length]! +
      (i % 3 ? GIVEN[(i * 7) % GIVEN.length]! : '')
    // Years run from 1970 to 2003, and days stop at 28, so that the date exists in February too.
    const born = `${1970 + (i % 34)}-${String((i % 12) + 1).padStart(2, '0')}-${String((i % 28) + 1).padStart(2, '0')}`
    // Deals people out in turn: with 50 departments, person 0 and person 50 both go to the first.
    const depart_id = departments[i % departments.length]!
    // Endings from 1000 on keep these numbers clear of those in the table and of the second
    // company.
    const staff_id = people.addStaff({
      staff_account_id: person(1_000 + i, name, i % 2 ? 2 : 1, born, customer_id),
      customer_id,
      depart_id,
      post_id: people.post(customer_id, i < departments.length ? '负责人' : POSTS[i % POSTS.length]!),
      entry_date: `${2015 + (i % 10)}-${String((i % 12) + 1).padStart(2, '0')}-01`,
    })
    // The first round puts one person into each department, and he becomes its head. There are
    // never fewer people than departments, so none stays without one.
    if (i < departments.length) people.setHead(depart_id, staff_id)
  }
}
