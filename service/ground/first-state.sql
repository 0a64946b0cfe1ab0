-- What the service kept before it numbered its schema steps: all tables, the people, and a few rows of the rest.
CREATE TABLE companies ( customer_id INTEGER PRIMARY KEY AUTOINCREMENT, customer_name TEXT NOT NULL, logo TEXT NOT NULL DEFAULT '', identify_code TEXT NOT NULL UNIQUE, joining TEXT NOT NULL DEFAULT 'apply');
CREATE TABLE accounts ( staff_account_id INTEGER PRIMARY KEY AUTOINCREMENT, mobile TEXT NOT NULL UNIQUE, real_name TEXT NOT NULL, avatar TEXT NOT NULL DEFAULT '', chat_no TEXT NOT NULL UNIQUE, sex INTEGER NOT NULL DEFAULT 1, birthday TEXT NOT NULL DEFAULT '0000-00-00', online_state INTEGER NOT NULL DEFAULT 1, customer_id INTEGER NOT NULL DEFAULT 0, activated INTEGER NOT NULL DEFAULT 1, password TEXT NOT NULL DEFAULT '');
CREATE TABLE departments ( depart_id INTEGER PRIMARY KEY AUTOINCREMENT, customer_id INTEGER NOT NULL REFERENCES companies, parent_id INTEGER NOT NULL, depart_name TEXT NOT NULL, head_staff_id INTEGER NOT NULL DEFAULT 0, sort INTEGER NOT NULL DEFAULT 0);
CREATE TABLE staff ( staff_id INTEGER PRIMARY KEY AUTOINCREMENT, staff_account_id INTEGER NOT NULL REFERENCES accounts, customer_id INTEGER NOT NULL REFERENCES companies, depart_id INTEGER NOT NULL DEFAULT 0, post_name TEXT NOT NULL DEFAULT '', role TEXT NOT NULL DEFAULT 'staff', staff_type INTEGER NOT NULL DEFAULT 43, staff_status INTEGER NOT NULL DEFAULT 53, entry_date TEXT NOT NULL DEFAULT '0000-00-00', UNIQUE (staff_account_id, customer_id));
CREATE TABLE invitations ( staff_account_id INTEGER NOT NULL REFERENCES accounts, customer_id INTEGER NOT NULL REFERENCES companies, PRIMARY KEY (staff_account_id, customer_id)) WITHOUT ROWID;
CREATE TABLE sessions ( session_id INTEGER PRIMARY KEY, staff_account_id INTEGER NOT NULL REFERENCES accounts, device TEXT NOT NULL, ended TEXT NOT NULL DEFAULT '', began INTEGER NOT NULL);
CREATE TABLE tokens ( digest TEXT PRIMARY KEY, session_id INTEGER NOT NULL REFERENCES sessions, customer_id INTEGER NOT NULL ) WITHOUT ROWID;
CREATE TABLE files ( key TEXT PRIMARY KEY, name TEXT NOT NULL, type TEXT NOT NULL, size INTEGER NOT NULL, staff_account_id INTEGER NOT NULL, stored INTEGER NOT NULL) WITHOUT ROWID;
CREATE TABLE notice_sessions ( session_id INTEGER PRIMARY KEY AUTOINCREMENT, staff_account_id INTEGER NOT NULL, customer_id INTEGER NOT NULL, notice_type INTEGER NOT NULL, top_status INTEGER NOT NULL DEFAULT 0, UNIQUE (staff_account_id, customer_id, notice_type));
CREATE TABLE notices ( notice_id INTEGER PRIMARY KEY AUTOINCREMENT, session_id INTEGER NOT NULL REFERENCES notice_sessions, about NOT NULL, title TEXT NOT NULL, content TEXT NOT NULL, card TEXT NOT NULL, time INTEGER NOT NULL, waiting INTEGER NOT NULL, is_read INTEGER NOT NULL DEFAULT 0);
CREATE TABLE applicants ( non_staff_apply_id INTEGER PRIMARY KEY AUTOINCREMENT, customer_id INTEGER NOT NULL REFERENCES companies, staff_account_id INTEGER NOT NULL REFERENCES accounts, real_name TEXT NOT NULL, apply_reason TEXT NOT NULL, apply_time TEXT NOT NULL, apply_status INTEGER NOT NULL DEFAULT 1, examine_time TEXT NOT NULL DEFAULT '');
CREATE TABLE daily_applications ( staff_id INTEGER PRIMARY KEY REFERENCES staff, used_list TEXT NOT NULL);
CREATE TABLE chat_groups ( group_id INTEGER PRIMARY KEY AUTOINCREMENT, group_type INTEGER NOT NULL, pair TEXT UNIQUE, name TEXT NOT NULL DEFAULT '', des TEXT NOT NULL DEFAULT '', owner INTEGER NOT NULL DEFAULT 0, customer_id INTEGER NOT NULL DEFAULT 0, depart_id INTEGER NOT NULL DEFAULT 0, join_method INTEGER NOT NULL DEFAULT 1, name_edit_method INTEGER NOT NULL DEFAULT 1, dissolved INTEGER NOT NULL DEFAULT 0, last_seq INTEGER NOT NULL DEFAULT 0, settled INTEGER NOT NULL DEFAULT 1, created INTEGER NOT NULL);
CREATE TABLE chat_members ( chat_id INTEGER PRIMARY KEY AUTOINCREMENT, group_id INTEGER NOT NULL REFERENCES chat_groups, uid INTEGER NOT NULL, nickname TEXT NOT NULL DEFAULT '', from_seq INTEGER NOT NULL DEFAULT 0, left_seq INTEGER NOT NULL DEFAULT 0, active INTEGER NOT NULL DEFAULT 1, read_seq INTEGER NOT NULL DEFAULT 0, top_status INTEGER NOT NULL DEFAULT 0, notice_status INTEGER NOT NULL DEFAULT 1, hidden INTEGER NOT NULL DEFAULT 0, invited INTEGER NOT NULL DEFAULT 0, UNIQUE (group_id, uid));
CREATE TABLE chat_messages ( message_id INTEGER PRIMARY KEY AUTOINCREMENT, group_id INTEGER NOT NULL REFERENCES chat_groups, seq INTEGER NOT NULL, uid INTEGER NOT NULL, type INTEGER NOT NULL, content TEXT NOT NULL DEFAULT '', file TEXT NOT NULL DEFAULT '', card TEXT NOT NULL DEFAULT '', quote_id INTEGER NOT NULL DEFAULT 0, call_uids TEXT NOT NULL DEFAULT '', emoji_id INTEGER NOT NULL DEFAULT 0, video_height INTEGER NOT NULL DEFAULT 0, request_id TEXT NOT NULL DEFAULT '', time INTEGER NOT NULL, recalled INTEGER NOT NULL DEFAULT 0);
CREATE TABLE friends ( uid INTEGER NOT NULL, friend_uid INTEGER NOT NULL, since INTEGER NOT NULL, PRIMARY KEY (uid, friend_uid) ) WITHOUT ROWID;
CREATE TABLE friend_requests ( request_id INTEGER PRIMARY KEY, from_uid INTEGER NOT NULL, to_uid INTEGER NOT NULL, message TEXT NOT NULL, status INTEGER NOT NULL DEFAULT 0, time INTEGER NOT NULL);
CREATE TABLE chat_invitations ( invitation_id INTEGER PRIMARY KEY AUTOINCREMENT, group_id INTEGER NOT NULL REFERENCES chat_groups, uid INTEGER NOT NULL, from_uid INTEGER NOT NULL, time INTEGER NOT NULL, UNIQUE (group_id, uid));
CREATE TABLE chat_greeted (customer_id INTEGER PRIMARY KEY, day TEXT NOT NULL);
CREATE TABLE chat_phrases ( id INTEGER PRIMARY KEY AUTOINCREMENT, uid INTEGER NOT NULL, content TEXT NOT NULL);
CREATE TABLE chat_favourites ( emoji_id INTEGER PRIMARY KEY AUTOINCREMENT, uid INTEGER NOT NULL, key TEXT NOT NULL, UNIQUE (uid, key));
CREATE TABLE approval_kinds ( customer_id INTEGER NOT NULL REFERENCES companies, approval_type INTEGER NOT NULL, template_id INTEGER NOT NULL, approval_group_id INTEGER NOT NULL, approval_name TEXT NOT NULL, approval_describe TEXT NOT NULL, icon TEXT NOT NULL, settings TEXT NOT NULL, sort INTEGER NOT NULL, PRIMARY KEY (customer_id, approval_type, template_id)) WITHOUT ROWID;
CREATE TABLE approvals ( staff_approval_id INTEGER PRIMARY KEY AUTOINCREMENT, customer_id INTEGER NOT NULL REFERENCES companies, approval_type INTEGER NOT NULL, template_id INTEGER NOT NULL, approval_name TEXT NOT NULL, approval_no TEXT NOT NULL DEFAULT '', approval_title TEXT NOT NULL, promoter INTEGER NOT NULL REFERENCES staff, staff_id INTEGER NOT NULL REFERENCES staff, approval_status INTEGER NOT NULL, staged INTEGER NOT NULL, flow_id INTEGER NOT NULL DEFAULT 0, lines TEXT NOT NULL, hours REAL NOT NULL, search TEXT NOT NULL, create_time TEXT NOT NULL, finish_time TEXT NOT NULL DEFAULT '', urge_time TEXT NOT NULL DEFAULT '', details TEXT NOT NULL, content TEXT NOT NULL, init_post TEXT NOT NULL DEFAULT 'null', files TEXT NOT NULL DEFAULT '[]', images TEXT NOT NULL DEFAULT '[]');
CREATE TABLE approval_flows ( flow_id INTEGER PRIMARY KEY AUTOINCREMENT, staff_approval_id INTEGER NOT NULL REFERENCES approvals, revokes INTEGER NOT NULL, reason TEXT NOT NULL, create_time TEXT NOT NULL);
CREATE TABLE approval_steps ( step_id INTEGER PRIMARY KEY AUTOINCREMENT, flow_id INTEGER NOT NULL REFERENCES approval_flows, method INTEGER NOT NULL, status INTEGER NOT NULL DEFAULT 0, update_time TEXT NOT NULL DEFAULT '');
CREATE TABLE approval_places ( staff_approval_cc_by_id INTEGER PRIMARY KEY AUTOINCREMENT, step_id INTEGER NOT NULL REFERENCES approval_steps, staff_approval_id INTEGER NOT NULL REFERENCES approvals, position INTEGER NOT NULL, staff_id INTEGER NOT NULL REFERENCES staff, approved_by INTEGER NOT NULL, status INTEGER NOT NULL DEFAULT 0, approval_opinion TEXT NOT NULL DEFAULT '', update_time TEXT NOT NULL DEFAULT '');
CREATE TABLE approval_copies ( staff_approval_id INTEGER NOT NULL REFERENCES approvals, staff_id INTEGER NOT NULL REFERENCES staff, is_read INTEGER NOT NULL DEFAULT 0, PRIMARY KEY (staff_approval_id, staff_id)) WITHOUT ROWID;
CREATE TABLE approval_relations ( staff_approval_id INTEGER NOT NULL REFERENCES approvals, related_id INTEGER NOT NULL REFERENCES approvals, PRIMARY KEY (staff_approval_id, related_id)) WITHOUT ROWID;
CREATE TABLE vacation_settings ( vacation_setting_id INTEGER PRIMARY KEY AUTOINCREMENT, customer_id INTEGER NOT NULL REFERENCES companies, vacation_name TEXT NOT NULL, vacation_unit INTEGER NOT NULL, set_leave_balance INTEGER NOT NULL, yearly INTEGER NOT NULL, from_overtime INTEGER NOT NULL, natural_days INTEGER NOT NULL, sex INTEGER NOT NULL, vacation_balance_rules_cn TEXT NOT NULL);
CREATE TABLE vacation_balances ( vacation_balance_id INTEGER PRIMARY KEY AUTOINCREMENT, staff_id INTEGER NOT NULL REFERENCES staff, vacation_setting_id INTEGER NOT NULL REFERENCES vacation_settings, staff_approval_id INTEGER NOT NULL DEFAULT 0, hours REAL NOT NULL, reason TEXT NOT NULL, issuing_time TEXT NOT NULL, start_date TEXT NOT NULL, end_date TEXT NOT NULL);
CREATE TABLE vacation_uses ( staff_approval_id INTEGER NOT NULL, vacation_balance_id INTEGER NOT NULL REFERENCES vacation_balances, hours REAL NOT NULL, PRIMARY KEY (staff_approval_id, vacation_balance_id)) WITHOUT ROWID;
CREATE TABLE absences ( staff_approval_id INTEGER PRIMARY KEY, customer_id INTEGER NOT NULL, staff_id INTEGER NOT NULL, why TEXT NOT NULL, start_time TEXT NOT NULL, end_time TEXT NOT NULL);
CREATE TABLE approval_drafts ( staff_approval_draft_id INTEGER PRIMARY KEY AUTOINCREMENT, staff_id INTEGER NOT NULL REFERENCES staff, approval_type INTEGER NOT NULL, template_id INTEGER NOT NULL, title TEXT NOT NULL, content TEXT NOT NULL, create_time TEXT NOT NULL, update_time TEXT NOT NULL);
CREATE TABLE approval_comments ( staff_approval_discuss_id INTEGER PRIMARY KEY AUTOINCREMENT, staff_approval_id INTEGER NOT NULL REFERENCES approvals, flow_id INTEGER NOT NULL, staff_id INTEGER NOT NULL, content TEXT NOT NULL, files TEXT NOT NULL, images TEXT NOT NULL, update_time TEXT NOT NULL);
CREATE INDEX departments_of ON departments (customer_id, parent_id);
CREATE INDEX staff_of ON staff (customer_id, depart_id);
CREATE INDEX sessions_of ON sessions (staff_account_id);
CREATE INDEX notices_of ON notices (session_id, notice_id);
CREATE INDEX notices_about ON notices (about, session_id);
CREATE INDEX notices_unread ON notices (session_id) WHERE is_read = 0;
CREATE INDEX notices_waiting ON notices (session_id, notice_id) WHERE waiting = 1;
CREATE INDEX chat_groups_unsettled ON chat_groups (group_id) WHERE settled = 0;
CREATE INDEX chat_members_of ON chat_members (uid);
CREATE INDEX chat_messages_of ON chat_messages (group_id, seq, uid, type);
CREATE INDEX chat_messages_calling ON chat_messages (group_id, seq) WHERE call_uids <> '';
CREATE UNIQUE INDEX chat_messages_requested ON chat_messages (uid, group_id, request_id) WHERE request_id <> '';
CREATE INDEX friend_requests_from ON friend_requests (from_uid);
CREATE INDEX friend_requests_to ON friend_requests (to_uid, status);
CREATE INDEX chat_phrases_of ON chat_phrases (uid);
CREATE INDEX approvals_by ON approvals (promoter, approval_type, template_id);
CREATE INDEX approval_flows_of ON approval_flows (staff_approval_id);
CREATE INDEX approval_steps_of ON approval_steps (flow_id);
CREATE INDEX approval_places_in ON approval_places (step_id, position);
CREATE INDEX approval_places_of ON approval_places (staff_id, status, staff_approval_id);
CREATE INDEX approval_copies_of ON approval_copies (staff_id, is_read, staff_approval_id);
CREATE INDEX approval_relations_to ON approval_relations (related_id);
CREATE INDEX vacation_settings_of ON vacation_settings (customer_id);
CREATE INDEX vacation_balances_of ON vacation_balances (staff_id, vacation_setting_id);
CREATE INDEX vacation_balances_by ON vacation_balances (staff_approval_id) WHERE staff_approval_id > 0;
CREATE INDEX vacation_uses_of ON vacation_uses (vacation_balance_id);
CREATE INDEX absences_until ON absences (customer_id, end_time);
CREATE INDEX approval_drafts_of ON approval_drafts (staff_id, approval_type, template_id);
CREATE INDEX approval_comments_of ON approval_comments (staff_approval_id, flow_id);
CREATE TRIGGER chat_groups_joins AFTER INSERT ON staff BEGIN UPDATE chat_groups SET settled = 0 WHERE depart_id <> 0 AND customer_id = NEW.customer_id; END;
CREATE TRIGGER chat_groups_moves AFTER UPDATE OF depart_id, staff_status ON staff BEGIN UPDATE chat_groups SET settled = 0 WHERE depart_id <> 0 AND customer_id = NEW.customer_id; END;
CREATE TRIGGER chat_groups_head AFTER UPDATE OF head_staff_id ON departments BEGIN UPDATE chat_groups SET settled = 0 WHERE depart_id <> 0 AND customer_id = NEW.customer_id; END;
INSERT INTO companies VALUES
(1001, '松涛智能科技有限公司', '', 'ST2016', 'apply'),
(1002, '晴川文化传播有限公司', '', 'QC2020', 'apply'),
(1003, '远帆物流有限公司', '', 'YF2018', 'open'),
(1004, '山茶食品有限公司', '', 'SC2019', 'open'),
(1005, '北屿设计事务所', '', 'BY2022', 'code');
INSERT INTO accounts VALUES
(20001, '13800000001', '周明远', '', 'vq100001', 1, '1979-05-18', 1, 1001, 1, 'cbd064b0c0a062855aff190435bc383d$ae682c9aabf33e3d03c8a49bc935156b5d695165a281e117d1c53d35009b88de'),
(20002, '13800000002', '林晓峰', '', 'vq100002', 1, '1984-11-02', 1, 1001, 1, 'cbd064b0c0a062855aff190435bc383d$ae682c9aabf33e3d03c8a49bc935156b5d695165a281e117d1c53d35009b88de'),
(20003, '13800000003', '陈思雨', '', 'vq100003', 2, '1992-04-27', 1, 1001, 1, 'cbd064b0c0a062855aff190435bc383d$ae682c9aabf33e3d03c8a49bc935156b5d695165a281e117d1c53d35009b88de'),
(20004, '13800000004', '王子轩', '', 'vq100004', 1, '1995-08-09', 1, 1001, 1, 'cbd064b0c0a062855aff190435bc383d$ae682c9aabf33e3d03c8a49bc935156b5d695165a281e117d1c53d35009b88de'),
(20005, '13800000005', '赵雅婷', '', 'vq100005', 2, '1987-01-30', 1, 1001, 1, 'cbd064b0c0a062855aff190435bc383d$ae682c9aabf33e3d03c8a49bc935156b5d695165a281e117d1c53d35009b88de'),
(20006, '13800000006', '孙博文', '', 'vq100006', 1, '1986-12-12', 1, 1001, 1, 'cbd064b0c0a062855aff190435bc383d$ae682c9aabf33e3d03c8a49bc935156b5d695165a281e117d1c53d35009b88de'),
(20007, '13800000010', '何静怡', '', 'vq100010', 2, '1990-06-21', 1, 1001, 1, 'cbd064b0c0a062855aff190435bc383d$ae682c9aabf33e3d03c8a49bc935156b5d695165a281e117d1c53d35009b88de'),
(20008, '13800000011', '刘浩然', '', 'vq100011', 1, '1988-03-14', 1, 1001, 1, 'cbd064b0c0a062855aff190435bc383d$ae682c9aabf33e3d03c8a49bc935156b5d695165a281e117d1c53d35009b88de'),
(20009, '13800000012', '黄诗涵', '', 'vq100012', 2, '1994-09-25', 1, 1001, 1, 'cbd064b0c0a062855aff190435bc383d$ae682c9aabf33e3d03c8a49bc935156b5d695165a281e117d1c53d35009b88de'),
(20010, '13800000013', '吴俊杰', '', 'vq100013', 1, '1996-02-17', 1, 1001, 1, 'cbd064b0c0a062855aff190435bc383d$ae682c9aabf33e3d03c8a49bc935156b5d695165a281e117d1c53d35009b88de'),
(20011, '13800000014', '徐梓萱', '', 'vq100014', 2, '2000-10-05', 1, 1001, 1, 'cbd064b0c0a062855aff190435bc383d$ae682c9aabf33e3d03c8a49bc935156b5d695165a281e117d1c53d35009b88de'),
(20012, '13800000015', '马文博', '', 'vq100015', 1, '1989-07-08', 1, 1001, 1, 'cbd064b0c0a062855aff190435bc383d$ae682c9aabf33e3d03c8a49bc935156b5d695165a281e117d1c53d35009b88de'),
(20013, '13800000016', '郭欣怡', '', 'vq100016', 2, '1997-12-01', 1, 1001, 1, 'cbd064b0c0a062855aff190435bc383d$ae682c9aabf33e3d03c8a49bc935156b5d695165a281e117d1c53d35009b88de'),
(20014, '13800000017', '高若曦', '', 'vq100017', 2, '1986-08-23', 1, 1001, 1, 'cbd064b0c0a062855aff190435bc383d$ae682c9aabf33e3d03c8a49bc935156b5d695165a281e117d1c53d35009b88de'),
(20015, '13800000018', '罗一鸣', '', 'vq100018', 1, '1993-05-11', 1, 1001, 1, 'cbd064b0c0a062855aff190435bc383d$ae682c9aabf33e3d03c8a49bc935156b5d695165a281e117d1c53d35009b88de'),
(20016, '13800000019', '梁雨桐', '', 'vq100019', 2, '1998-03-29', 1, 1001, 1, 'cbd064b0c0a062855aff190435bc383d$ae682c9aabf33e3d03c8a49bc935156b5d695165a281e117d1c53d35009b88de'),
(20017, '13800000020', '宋志强', '', 'vq100020', 1, '1982-10-16', 1, 1001, 1, 'cbd064b0c0a062855aff190435bc383d$ae682c9aabf33e3d03c8a49bc935156b5d695165a281e117d1c53d35009b88de'),
(20018, '13800000021', '郑凯文', '', 'vq100021', 1, '1988-01-07', 1, 1001, 1, 'cbd064b0c0a062855aff190435bc383d$ae682c9aabf33e3d03c8a49bc935156b5d695165a281e117d1c53d35009b88de'),
(20019, '13800000022', '谢佳琪', '', 'vq100022', 2, '1994-11-19', 1, 1001, 1, 'cbd064b0c0a062855aff190435bc383d$ae682c9aabf33e3d03c8a49bc935156b5d695165a281e117d1c53d35009b88de'),
(20020, '13800000023', '韩冬阳', '', 'vq100023', 1, '1995-12-22', 1, 1001, 1, 'cbd064b0c0a062855aff190435bc383d$ae682c9aabf33e3d03c8a49bc935156b5d695165a281e117d1c53d35009b88de'),
(20021, '13800000024', '唐语嫣', '', 'vq100024', 2, '1999-07-15', 1, 1001, 1, 'cbd064b0c0a062855aff190435bc383d$ae682c9aabf33e3d03c8a49bc935156b5d695165a281e117d1c53d35009b88de'),
(20022, '13800000025', '冯建国', '', 'vq100025', 1, '1981-09-03', 1, 1001, 1, 'cbd064b0c0a062855aff190435bc383d$ae682c9aabf33e3d03c8a49bc935156b5d695165a281e117d1c53d35009b88de'),
(20023, '13800000026', '董晓燕', '', 'vq100026', 2, '1996-04-04', 1, 1001, 1, 'cbd064b0c0a062855aff190435bc383d$ae682c9aabf33e3d03c8a49bc935156b5d695165a281e117d1c53d35009b88de'),
(20024, '13800000027', '萧逸辰', '', 'vq100027', 1, '1995-06-28', 1, 1001, 1, 'cbd064b0c0a062855aff190435bc383d$ae682c9aabf33e3d03c8a49bc935156b5d695165a281e117d1c53d35009b88de'),
(20025, '13800000028', '程丽华', '', 'vq100028', 2, '1983-02-26', 1, 1001, 1, 'cbd064b0c0a062855aff190435bc383d$ae682c9aabf33e3d03c8a49bc935156b5d695165a281e117d1c53d35009b88de'),
(20026, '13800000029', '曹雪莹', '', 'vq100029', 2, '1991-10-31', 1, 1001, 1, 'cbd064b0c0a062855aff190435bc383d$ae682c9aabf33e3d03c8a49bc935156b5d695165a281e117d1c53d35009b88de'),
(20027, '13800000030', '袁立新', '', 'vq100030', 1, '1985-05-05', 1, 1001, 1, 'cbd064b0c0a062855aff190435bc383d$ae682c9aabf33e3d03c8a49bc935156b5d695165a281e117d1c53d35009b88de'),
(20028, '13800000031', '邓紫薇', '', 'vq100031', 2, '1997-08-18', 1, 1001, 1, 'cbd064b0c0a062855aff190435bc383d$ae682c9aabf33e3d03c8a49bc935156b5d695165a281e117d1c53d35009b88de'),
(20029, '13800000032', '许嘉豪', '', 'vq100032', 1, '1993-01-13', 1, 1001, 1, 'cbd064b0c0a062855aff190435bc383d$ae682c9aabf33e3d03c8a49bc935156b5d695165a281e117d1c53d35009b88de'),
(20030, '13800000041', '沈清秋', '', 'vq100041', 2, '1985-09-09', 1, 1002, 1, 'cbd064b0c0a062855aff190435bc383d$ae682c9aabf33e3d03c8a49bc935156b5d695165a281e117d1c53d35009b88de'),
(20031, '13800000042', '江疏影', '', 'vq100042', 2, '1996-03-21', 1, 1002, 1, 'cbd064b0c0a062855aff190435bc383d$ae682c9aabf33e3d03c8a49bc935156b5d695165a281e117d1c53d35009b88de'),
(20032, '13800000007', '顾南星', '', 'vq100007', 2, '1998-11-11', 1, 0, 1, 'cbd064b0c0a062855aff190435bc383d$ae682c9aabf33e3d03c8a49bc935156b5d695165a281e117d1c53d35009b88de');
INSERT INTO departments VALUES
(4001, 1001, 0, '松涛智能科技有限公司', 300001, 0),
(4002, 1001, 4001, '总经办', 300001, 0),
(4003, 1001, 4001, '研发中心', 300002, 1),
(4004, 1001, 4003, '软件开发部', 300008, 2),
(4005, 1001, 4003, '测试部', 300012, 3),
(4006, 1001, 4001, '产品设计部', 300014, 4),
(4007, 1001, 4001, '市场销售部', 300017, 5),
(4008, 1001, 4007, '华东大区', 300018, 6),
(4009, 1001, 4001, '客户服务部', 300022, 7),
(4010, 1001, 4001, '人力资源部', 300005, 8),
(4011, 1001, 4001, '财务行政部', 300025, 9),
(4012, 1002, 0, '晴川文化传播有限公司', 300030, 0),
(4013, 1002, 4012, '创意工作室', 300031, 0);
INSERT INTO staff VALUES
(300001, 20001, 1001, 4002, '总经理', 'owner', 43, 53, '2016-03-01'),
(300002, 20002, 1001, 4003, '研发总监', 'staff', 43, 53, '2016-09-12'),
(300003, 20003, 1001, 4003, '系统架构师', 'staff', 43, 53, '2019-07-08'),
(300004, 20004, 1001, 4003, '算法工程师', 'staff', 43, 53, '2021-03-15'),
(300005, 20005, 1001, 4010, '人事经理', 'personnel', 43, 53, '2017-05-22'),
(300006, 20006, 1001, 4006, '产品顾问', 'staff', 43, 53, '2020-10-19'),
(300007, 20007, 1001, 4002, '总经理助理', 'admin', 43, 53, '2018-04-16'),
(300008, 20008, 1001, 4004, '开发经理', 'staff', 43, 53, '2017-08-07'),
(300009, 20009, 1001, 4004, '前端工程师', 'staff', 43, 53, '2020-06-01'),
(300010, 20010, 1001, 4004, '后端工程师', 'staff', 43, 53, '2021-07-12'),
(300011, 20011, 1001, 4004, '前端工程师', 'staff', 43, 53, '2023-07-03'),
(300012, 20012, 1001, 4005, '测试经理', 'staff', 43, 53, '2018-11-26'),
(300013, 20013, 1001, 4005, '测试工程师', 'staff', 43, 53, '2022-02-21'),
(300014, 20014, 1001, 4006, '产品总监', 'staff', 43, 53, '2017-02-13'),
(300015, 20015, 1001, 4006, '产品经理', 'staff', 43, 53, '2021-09-06'),
(300016, 20016, 1001, 4006, '界面设计师', 'staff', 43, 53, '2022-08-15'),
(300017, 20017, 1001, 4007, '销售总监', 'staff', 43, 53, '2016-11-14'),
(300018, 20018, 1001, 4008, '大区经理', 'staff', 43, 53, '2018-06-25'),
(300019, 20019, 1001, 4008, '客户经理', 'staff', 43, 53, '2020-03-30'),
(300020, 20020, 1001, 4008, '客户经理', 'staff', 43, 53, '2022-05-09'),
(300021, 20021, 1001, 4007, '市场专员', 'staff', 43, 53, '2023-03-20'),
(300022, 20022, 1001, 4009, '客服主管', 'staff', 43, 53, '2017-10-09'),
(300023, 20023, 1001, 4009, '客服专员', 'staff', 43, 53, '2021-11-01'),
(300024, 20024, 1001, 4009, '实施工程师', 'staff', 43, 53, '2022-09-19'),
(300025, 20025, 1001, 4011, '财务经理', 'staff', 43, 53, '2016-05-16'),
(300026, 20026, 1001, 4011, '会计', 'staff', 43, 53, '2019-12-02'),
(300027, 20027, 1001, 4011, '行政主管', 'staff', 43, 53, '2018-08-20'),
(300028, 20028, 1001, 4010, '招聘专员', 'personnel', 43, 53, '2022-07-04'),
(300029, 20029, 1001, 4010, '薪酬专员', 'personnel', 43, 53, '2021-04-26'),
(300030, 20030, 1002, 4012, '创始人', 'owner', 43, 53, '2020-01-06'),
(300031, 20006, 1002, 4013, '创意总监', 'staff', 43, 53, '2020-05-11'),
(300032, 20031, 1002, 4013, '插画师', 'staff', 43, 53, '2021-08-30');
INSERT INTO notice_sessions VALUES
(7000001, 20001, 1001, 0, 0);
INSERT INTO notices VALUES
(8000001, 7000001, '', 'Velqa桌面端1.0正式发布', '聊天、通讯录和审批，在一个窗口里完成。', '{"short_content":"聊天、通讯录和审批，在一个窗口里完成。","content":"\n      <p>感谢使用Velqa桌面端，这一版带来：</p>\n      <ul>\n        <li><b>聊天</b>：历史消息随时翻看，断网时写下的内容会在恢复后自动发出。</li>\n        <li><b>通讯录</b>：按组织架构找到同事，也可以添加企业外的好友。</li>\n        <li><b>通知</b>：审批、公告和工资条各归各处，未读一目了然。</li>\n      </ul>\n      <p>使用中有任何想法，欢迎告诉我们。</p>"}', 1798716050, 0, 0);
INSERT INTO chat_groups VALUES
(6000001, 1, NULL, '松涛智能全员群', '公司通知与日常交流', 20001, 1001, 4001, 1, 2, 0, 6, 1, 1798716050);
INSERT INTO chat_members VALUES
(5000001, 6000001, 20001, '', 0, 0, 1, 4, 0, 1, 0, 0),
(5000002, 6000001, 20002, '', 0, 0, 1, 4, 0, 1, 0, 0),
(5000003, 6000001, 20003, '', 0, 0, 1, 4, 0, 1, 0, 0);
INSERT INTO chat_messages VALUES
(70000001, 6000001, 1, 20005, 1, '各位同事早上好，本月考勤确认单将在周五发出，请大家留意查收。', '', '', 0, '', 0, 0, '', 1798189920, 0),
(70000002, 6000001, 2, 20027, 1, '三楼会议室的投影已经修好，可以正常预约了。', '', '', 0, '', 0, 0, '', 1798190400, 0);
INSERT INTO friends VALUES
(20001, 20030, 1798716050);
INSERT INTO chat_phrases VALUES
(1, 20001, '好的，收到。');
INSERT INTO approvals VALUES
(90000001, 1001, 343, 0, '请假', '20261008000001', '黄诗涵的请假申请', 300009, 300009, 330, 1, 120000001, '[["请假类型","年假"],["开始时间","2026-10-15 上午"],["结束时间","2026-10-19 下午"],["时长","3天"],["请假事由","带家人出游"]]', 24, '20261008000001
黄诗涵
黄诗涵的请假申请
年假
2026-10-15 上午
2026-10-19 下午
3天
带家人出游', '2026-10-08 09:22:00', '2026-10-08 13:22:00', '', '{}', '{"type":800001,"start_time":"2026-10-15","end_time":"2026-10-19","start_action":"1","end_action":"2","remarks":"带家人出游"}', 'null', '[]', '[]');
INSERT INTO approval_flows VALUES
(120000001, 90000001, 0, '', '2026-10-08 09:22:00');
INSERT INTO approval_steps VALUES
(130000001, 120000001, 1, 2, '2026-10-08 10:52:00'),
(130000002, 120000001, 1, 2, '2026-10-08 13:22:00');
INSERT INTO approval_places VALUES
(150000001, 130000001, 90000001, 0, 300008, 1, 2, '同意', '2026-10-08 10:52:00'),
(150000002, 130000002, 90000001, 0, 300001, 2, 2, '同意', '2026-10-08 13:22:00');
INSERT INTO vacation_settings VALUES
(800001, 1001, '年假', 3, 1, 1, 0, 0, 0, '每年发放，次年3月底前有效'),
(800002, 1001, '调休', 2, 1, 0, 1, 0, 0, '由加班时长折算'),
(800003, 1001, '事假', 2, 0, 0, 0, 0, 0, '不限余额'),
(800004, 1001, '病假', 3, 0, 0, 0, 0, 0, '不限余额，需附证明'),
(800005, 1001, '婚假', 1, 0, 0, 0, 1, 0, '按自然日计算'),
(800006, 1001, '产假', 1, 0, 0, 0, 1, 2, '按自然日计算'),
(800007, 1001, '陪产假', 1, 0, 0, 0, 1, 1, '按自然日计算'),
(800008, 1001, '丧假', 1, 0, 0, 0, 0, 0, '不限余额');
INSERT INTO vacation_balances VALUES
(180000001, 300009, 800001, 0, 80, '2026年度年假', '2026-10-08 09:22:00', '2026-01-01', '2027-03-31');
INSERT INTO vacation_uses VALUES
(90000001, 180000001, 24);
INSERT INTO absences VALUES
(90000001, 1001, 300009, '请假中', '2026-10-15 09:00', '2026-10-19 18:00');
INSERT INTO applicants VALUES
(1, 1001, 20032, '顾南星', '应聘设计师', '2026-12-30 09:30:00', 1, '');
INSERT INTO approval_drafts VALUES
(100000001, 300009, 343, 0, '黄诗涵的请假申请', '{"remarks":"搬家"}', '2026-12-30 09:30:00', '2026-12-30 09:30:00');
DELETE FROM sqlite_sequence;
INSERT INTO sqlite_sequence VALUES
('applicants', 1),
('companies', 1005),
('accounts', 20032),
('departments', 4013),
('staff', 300032),
('notice_sessions', 7000014),
('notices', 8000014),
('chat_groups', 6000010),
('chat_members', 5000060),
('chat_messages', 70000038),
('chat_phrases', 18),
('approvals', 90000025),
('approval_flows', 120000025),
('approval_steps', 130000033),
('approval_places', 150000033),
('vacation_settings', 800008),
('vacation_balances', 180000010),
('approval_drafts', 100000001),
('approval_comments', 110000000);
